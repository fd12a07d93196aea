/*
 * Feeds arbitrary bytes to the decoders that turn driver records into values. The leading byte
 * picks the decoder; what follows becomes a record of the exact size it expects, or goes in
 * unchanged for the colocated list. Results are discarded, so only a crash, a hang or a sanitizer
 * report counts as a finding.
 */
#include "WlanCtl/WlanCtlAPI/Ranging/ResultEvents.h"

#include "WlanCtl/WlanCtlAPI/ANQP/DriverQuery.h"
#include "WlanCtl/WlanCtlAPI/Ranging/RangingRecord.h"
#include "WlanCtl/WlanCtlAPI/Scan/ColocatedNetworks.h"
#include "platform/queue/Simulation.h"

/// The first byte chooses a reader. The rest repeats through its record, so that a short input reaches the counts near
/// the record's end.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace wlanctl;
  using GASResult = drvbus::morvane80211_gas_result;
  enum Reader { finalRanging, partialRanging, sensing, gas, colocated, readerCount };
  static const platform::Simulation keepsTheLogSilent;
  // One byte would leave input empty, and the loop in recordOf would copy nothing and never end.
  if (size < 2) return 0;

  const ByteView input{data + 1, size - 1};
  const auto recordOf = [&](std::size_t length) {
    ByteString record(length);
    for (MutableBytes rest = record; !rest.empty();) rest = rest.subspan(platform::copyPrefix(rest, input));
    return record;
  };

  const auto reader = data[0] % readerCount;
  if (reader == sensing) {
    readSensingResults(recordOf(sensingRecordSize));
  } else if (reader == gas) {
    readGASResult(*platform::loadPrefix<GASResult>(recordOf(sizeof(GASResult))));
  } else if (reader == colocated) {
    readColocatedNetworks(input);
  } else {
    platform::Array peers;
    readRangingResults(recordOf(ranging::recordSize), reader == partialRanging, peers);
  }
  return 0;
}
