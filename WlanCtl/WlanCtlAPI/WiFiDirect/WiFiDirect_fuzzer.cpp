#include <cstdlib>

#include "WlanCtl/Morvane80211WiFiDirect.h"
#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttributeReaders.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/ServiceList.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using platform::borrowedRef;

void parseAsItIs(ByteView bytes) {
  MorvaneValueRef result = nullptr;
  const auto take = [&](bool isParsed) { return isParsed ? platform::adoptRef(result) : Value{}; };
  for (const auto parse :
       {P2PParseSubelements, P2PParseInvitationRequest, P2PParseInvitationResponse, P2PParseGASInitialRequestFrame,
        MorvaneParseGASInitialRequestFrame, P2PParseGASInitialResponseFrame, P2PParseComebackRequest}) {
    take(parse(bytes.data(), bytes.size(), &result));
  }
  Value subtypes = bytes;
  take(P2PParseMorvaneIESubtypeList(borrowedRef(subtypes), &result));
  Value fragments = Array{take(P2PParseComebackResponse(bytes.data(), bytes.size(), nullptr, &result))};
  take(P2PParseComebackResponseFragmentList(borrowedRef(fragments), &result));
}

/// What is read must write the same again, but for information elements, which are read into a dictionary.
void readServices(const ServiceList& form, ByteView services) {
  constexpr std::uint16_t updateIndicator = 1;
  const auto bytes = item(tlv::anqpElements, anqp::vendorSpecific,
                          joined(form.vendor.prefix(), littleEndian(updateIndicator), services));
  Dictionary list;
  if (!form.read(bytes, list) || form.typeWithElements) return;
  if (form.write(updateIndicator, *list[form.listKey].get<Array>()) != bytes) std::abort();
}

/// Puts headers around `content`, since a fuzzer seldom gets several lengths right at once. Its first byte is the ID
/// of an attribute, or the type of a service.
void parseBehindHeaders(ByteView content) {
  readP2PAttributes(item(tlv::p2pAttributes, content.front(), content.subspan(1)));
  for (const auto* form : {&ServiceList::request, &ServiceList::response, &ServiceList::makerRequest}) {
    readServices(*form, content);
    readServices(*form, item(tlv::longItems, 0, content));
  }
}

}  // namespace
}  // namespace wlanctl

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  wlanctl::parseAsItIs({data, size});
  if (size != 0 && size <= INT16_MAX) wlanctl::parseBehindHeaders({data, size});
  return 0;
}
