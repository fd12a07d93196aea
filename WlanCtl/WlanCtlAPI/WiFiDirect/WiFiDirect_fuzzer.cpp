#include <cstdlib>

#include "WlanCtl/WlanCtlAPI/Morvane80211WiFiDirect.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/ServiceList.h"
#include "platform/value/ValueRef.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  using wlanctl::ServiceList;
  const ByteView bytes{data, size};
  MorvaneValueRef result = nullptr;
  const auto take = [&](bool isParsed) { return isParsed ? adoptRef(result) : Value{}; };

  for (const auto parse :
       {P2PParseSubelements, P2PParseInvitationRequest, P2PParseInvitationResponse, P2PParseGASInitialRequestFrame,
        MorvaneParseGASInitialRequestFrame, P2PParseGASInitialResponseFrame, P2PParseComebackRequest}) {
    take(parse(data, size, &result));
  }
  Value subtypes = bytes;
  take(P2PParseMorvaneIESubtypeList(borrowedRef(subtypes), &result));
  Value fragments = Array{take(P2PParseComebackResponse(data, size, nullptr, &result))};
  take(P2PParseComebackResponseFragmentList(borrowedRef(fragments), &result));

  // Without the frame around it, whose lengths a fuzzer seldom gets right. What is read must write the same again.
  Dictionary list;
  std::ignore = ServiceList::makerRequest.read(bytes, list);
  for (const auto& form : {ServiceList::request, ServiceList::response}) {
    if (!form.read(bytes, list)) continue;
    const auto updateIndicator = *list["GAS_SERVICE_UPDATE_INDICATOR"].number<std::uint16_t>();
    if (!std::ranges::equal(form.write(updateIndicator, *list[form.listKey].get<Array>()), bytes)) std::abort();
  }
  return 0;
}
