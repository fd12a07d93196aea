#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"

#include "WlanCtl/WlanCtlAPI/Events/EventMonitor.h"
#include "platform/system/System.h"
#include "platform/value/ValueRef.h"

void Morvane80211Handle::setBinding(wlanctl::Binding binding) {
  auto other = std::make_shared<const wlanctl::Binding>(std::move(binding));
  const std::lock_guard lock{mutex_};
  binding_.swap(other);
}

void Morvane80211Handle::setMonitor(std::shared_ptr<wlanctl::EventMonitor> monitor) {
  {
    const std::lock_guard lock{mutex_};
    monitor_.swap(monitor);
  }
  if (monitor) monitor->halt();
}

namespace wlanctl {

extern "C" std::int32_t Morvane80211Open(Morvane80211Ref* handle) {
  if (handle == nullptr) return kM11ParamErr;
  *handle = nullptr;
  return exported([&] {
    const auto opened = std::make_shared<Handle>();
    opened->logsRequests = (platform::bootArgument("wlanctl.drvuc.logging").value_or(0) & 1) != 0;
    opened->self = opened;
    *handle = opened.get();
    return 0;
  });
}

extern "C" std::int32_t Morvane80211Close(Morvane80211Ref handle) {
  if (handle == nullptr) return kM11ParamErr;
  return exported([&] {
    const auto closing = std::move(handle->self);
    closing->haltMonitoring();
    return 0;
  });
}

extern "C" std::int32_t Morvane80211GetInterfaceNameCopy(Morvane80211Ref handle, MorvaneValueRef* name) {
  if (handle == nullptr || name == nullptr) return kM11ParamErr;
  return exported([&]() -> std::int32_t {
    const auto binding = handle->binding();
    if (binding->interfaceName.empty()) return kM11NotBoundErr;
    *name = platform::ownedRef(binding->interfaceName);
    return 0;
  });
}

}  // namespace wlanctl
