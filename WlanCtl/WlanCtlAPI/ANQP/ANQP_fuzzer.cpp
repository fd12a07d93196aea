/*
 * Feeds one input as it stands to four exported parsers, then wraps it as the content of known
 * kinds of element and reads that list at both levels of detail. All calls write into the same
 * dictionary, so keys from an earlier parse are still there when a later one sets its own.
 */
#include <cstdlib>

#include "WlanCtl/Morvane80211ANQP.h"
#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "platform/queue/Simulation.h"
#include "platform/value/ValueRef.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  using namespace wlanctl::anqp;
  using wlanctl::item, wlanctl::joined, wlanctl::tlv::anqpElements;
  static const Simulation keepsTheLogSilent;

  Value result = Dictionary{};
  for (const auto parse : {Deskware_Morvane80211ANQPParseActionFrame, Deskware_Morvane80211ANQPParseGASInitialResponse,
                           Deskware_Morvane80211ANQPParseGASComebackResponse, Deskware_Morvane80211ANQPParseANQPData}) {
    parse(data, size, borrowedRef(result));
  }

  // Then as the data of each known element, behind a header that is right.
  const ByteView content{data, std::min<std::size_t>(size, INT16_MAX)};
  // Capping the content leaves room in the 16-bit length for the OUI and type in front of it:
  // 32767 + 4 = 32771, below 65535.
  auto list = item(anqpElements, vendorSpecific, joined(wifiAllianceOUI, hotspotType, content));
  for (const auto id : {capabilityList, venueName, networkAuthenticationType, roamingConsortium,
                        ipAddressTypeAvailability, naiRealm, cellularNetwork, domainName}) {
    append(list, item(anqpElements, id, content));
  }
  // What is malformed inside one element must not cost the rest.
  for (const auto detail : {Detail::basic, Detail::full}) {
    if (!readElements(list, detail, *result.get<Dictionary>())) std::abort();
  }
  return 0;
}
