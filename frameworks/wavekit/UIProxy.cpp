#include "frameworks/wavekit/UIProxy.h"

namespace wavekit {

std::string debugDescription(UIStateBits state) {
  using namespace uiState;
  static constexpr std::pair<UIStateBits, std::string_view> names[] = {
      {noHardware, "no_hw"}, {noConfiguration, "no_config"},
      {off, "off"},          {notAssociated, "no_assoc"},
      {noIP, "no_ip"},       {noInternet, "no_internet"},
      {autoJoin, "aj"},      {authenticating8021X, "1x"},
      {join, "join"},        {scan, "scan"},
      {vidcast, "vidcast"},  {hostAP, "hostap"},
      {ibss, "ibss"},        {monitor, "monitor"},
      {oneBar, "1bar"},      {twoBars, "2bars"},
      {threeBars, "3bars"},  {fourBars, "4bars"},
      {pocketshare, "ph"},
  };
  std::string text;
  for (const auto& [bit, name] : names) {
    if ((state & bit) != 0) text.append(text.empty() ? "" : ", ").append(name);
  }
  return text.empty() ? "none" : text;
}

}  // namespace wavekit
