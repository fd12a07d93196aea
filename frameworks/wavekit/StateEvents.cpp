#include "frameworks/wavekit/DaemonMsgport.h"

namespace wavekit {

std::vector<Event> eventsBetween(const RdInterface& before, const RdInterface& after) {
  const auto differs = [&](auto part) { return std::invoke(part, before) != std::invoke(part, after); };
  const auto begins = [&](auto flag) { return !(before.*flag) && after.*flag; };
  const auto ends = [&](auto flag) { return before.*flag && !(after.*flag); };
  const auto ssid = [](const RdInterface& state) { return state.network ? state.network->ssidData : SSID{}; };
  const auto bssid = [](const RdInterface& state) { return state.network ? state.network->bssid : std::nullopt; };
  const auto quality = [](const RdInterface& state) {
    return std::pair{state.network ? state.network->rssi : 0, state.transmitRate};
  };
  const bool addressesDiffer = differs(&RdInterface::ipv4) || differs(&RdInterface::ipv6);

  const std::pair<EventType, bool> table[] = {
      {EventType::interfaceAdded, begins(&RdInterface::isDeviceAttached)},
      {EventType::interfaceRemoved, ends(&RdInterface::isDeviceAttached)},
      {EventType::deviceAvailability, differs(&RdInterface::isDeviceAttached)},
      {EventType::networkService, differs(&RdInterface::isServiceActive)},
      {EventType::power, differs(&RdInterface::isPowerOn)},
      {EventType::mode, differs(&RdInterface::mode) || differs(&RdInterface::isMonitorMode)},
      {EventType::link, differs(ssid) || differs(&RdInterface::linkDownStatus)},
      {EventType::ssid, differs(ssid)},
      {EventType::bssid, differs(bssid)},
      {EventType::linkQuality, after.network && !differs(bssid) && differs(quality)},
      {EventType::supplicantState, differs(&RdInterface::isAuthenticating8021X)},
      {EventType::ipStatus, addressesDiffer},
      {EventType::reachability, addressesDiffer || differs(&RdInterface::hasDNS)},
      {EventType::autoJoinDidStart, begins(&RdInterface::isAutoJoinBusy)},
      {EventType::autoJoinDidComplete, ends(&RdInterface::isAutoJoinBusy)},
      {EventType::realTimeModeDidStart, begins(&RdInterface::isFennelRealTimeModeInProgress)},
      {EventType::realTimeModeDidEnd, ends(&RdInterface::isFennelRealTimeModeInProgress)},
      {EventType::virtualInterfaceState, differs(&RdInterface::isVidcastInProgress)},
      {EventType::preferences, differs(&RdInterface::configuration)},
  };
  std::vector<Event> events;
  for (const auto& [type, hasHappened] : table) {
    if (hasHappened) events.push_back({type});
  }
  return events;
}

}  // namespace wavekit
