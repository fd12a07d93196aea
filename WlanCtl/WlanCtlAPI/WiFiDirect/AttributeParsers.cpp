#include "WlanCtl/Morvane80211WiFiDirect.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttributeReaders.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/HandOver.h"

namespace wlanctl {
namespace {

constexpr const char* statusTexts[] = {
    "Success",
    "Information is currently unavailable",
    "Incompatible parameters",
    "Limit reached",
    "Invalid parameters",
    "Unable to accommodate request",
    "Previous protocol error, or disruptive behavior",
    "No common channels",
    "Unknown P2P group",
    "Both P2P devices indicated an intent of 15 in GO negotation",
    "Incompatible provisioning method",
    "Rejected by user",
};

}  // namespace

extern "C" {

int P2PParseSubelements(const void* attributes, size_t length, MorvaneValueRef* result) {
  return handOverParsed(attributes, length, result, readP2PAttributes);
}

int P2PParseMorvaneIESubtypeList(MorvaneValueRef subtypes, MorvaneValueRef* result) {
  return handOver(result, [&] { return readMakerSubtypes(demanded(platform::payloadOf<ByteString>(subtypes))); });
}

const char* P2PStatusCodeToString(uint32_t status) {
  const auto code = static_cast<std::uint8_t>(status);
  return code < std::size(statusTexts) ? statusTexts[code] : "Unknown";
}

}  // extern "C"
}  // namespace wlanctl
