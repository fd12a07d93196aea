#include "WlanCtl/WlanCtlAPI/Scan/ScanResultList.h"

#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"
#include "platform/queue/Simulation.h"

using namespace wlanctl;

/// The first byte holds the switches. The records follow, each behind a length and filled up with zeros.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  static const platform::Simulation simulation;  // which keeps the log quiet
  const auto isOn = [&](int bit) { return (data[0] >> bit & 1) != 0; };
  ScanParameters parameters{.flags = isOn(0) ? ~0U : 0, .merges = isOn(1), .includesClosed = isOn(2)};
  if (isOn(3)) parameters.target.ssid = "a";
  ScanResultList list{parameters, {isOn(4), isOn(4), isOn(5)}, isOn(3)};

  for (const auto& item : TLVReader{{data + 1, size - 1}, tlv::longItems}) {
    ScanRecord record{};
    platform::copyPrefix(platform::mutableBytesOf(record), item.value);
    list.add(record);
    if (isOn(6)) list.applyNeighborReports();
    if (isOn(7)) list.lendNews([](Value&) {});
  }
  list.applyNeighborReports();
  list.take();
  return 0;
}
