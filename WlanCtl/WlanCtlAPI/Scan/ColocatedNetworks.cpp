/*
 * Turns an event's payload, a count followed by 56-byte entries, into an array of dictionaries and
 * delivers it, but only where the binding has the 6 GHz capability.
 */
#include "WlanCtl/WlanCtlAPI/Scan/ColocatedNetworks.h"

#include "WlanCtl/WlanCtlAPI/Elements/Items.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr std::size_t entrySize = 56;
constexpr Field networkFields[] = {
    {0, data(longestSSID).countedAt(32, 1), "SSID", unlessZero},
    {33, mac, "BSSID"},
    {52, i16, "RSSI"},
};
static_assert(fitsRecord(networkFields, entrySize));

Dictionary networkOf(RecordReader entry) {
  auto network = readFields(entry, networkFields);
  if (const auto* name = network["SSID"].get<ByteString>()) {
    // SSID_STR is added only if the bytes are text in UTF-8; the raw bytes stay under SSID either
    // way.
    if (auto characters = utf8Text(*name); !characters.isNull()) network.set("SSID_STR", std::move(characters));
  }
  return network;
}

}  // namespace

Array readColocatedNetworks(RecordReader list) {
  // A negative count is taken as 0 and gives an empty array.
  const std::int32_t count = std::max(list.at<std::int32_t>(0), 0);
  Array networks;
  for (const auto entry : list.entries(sizeof count, entrySize, count, count)) networks.emplace_back(networkOf(entry));
  return networks;
}

void dispatchColocatedNetworks(const Event& event) {
  if (!hasCapability(event.binding.capabilities, drvbus::Capability::band6GHz)) return;
  // An empty payload delivers null, not an empty array.
  if (event.payload.empty()) return event.deliver(0, std::nullopt);
  event.deliver(0, readColocatedNetworks(event.payload));
}

}  // namespace wlanctl
