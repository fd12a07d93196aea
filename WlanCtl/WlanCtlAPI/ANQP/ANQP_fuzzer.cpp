#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"
#include "WlanCtl/WlanCtlAPI/Morvane80211ANQP.h"
#include "platform/queue/Simulation.h"
#include "platform/value/ValueRef.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  const Simulation keepsTheLogSilent;
  Value result = Dictionary{};
  for (const auto parse : {Deskware_Morvane80211ANQPParseActionFrame, Deskware_Morvane80211ANQPParseGASInitialResponse,
                           Deskware_Morvane80211ANQPParseGASComebackResponse, Deskware_Morvane80211ANQPParseANQPData}) {
    parse(data, size, borrowedRef(result));
  }
  wlanctl::anqp::readElements({data, size}, wlanctl::anqp::Detail::basic, *result.get<Dictionary>());
  return 0;
}
