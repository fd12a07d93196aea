#include "standins/radiantd/RadioHandle.h"

#include "WlanCtl/Morvane80211Get.h"
#include "platform/drvbus/Registry.h"
#include "platform/value/ValueRef.h"

namespace standins::radiantd {

bool RadioHandle::follow() {
  const auto service = drvbus::Registry::current().interfaceNamed(name_);
  if (handle_ && service && service->id() == serviceID_) return false;
  handle_.reset();
  Morvane80211Ref opened = nullptr;
  if (!service || Morvane80211Open(&opened) != 0) return false;
  handle_.reset(opened);
  serviceID_ = service->id();
  if (Morvane80211BindToInterfaceWithService(opened, serviceID_, name_.c_str(), 0) != 0) handle_.reset();
  return isBound();
}

Value RadioHandle::copyValue(std::int32_t request) const {
  MorvaneValueRef value = nullptr;
  Morvane80211CopyValue(get(), request, nullptr, &value);
  return adoptRef(value);
}

void RadioHandle::monitor(MonitoringCall start, const SerialQueue& queue, std::initializer_list<drvbus::Event> events,
                          EventHandler handler) {
  const MorvaneQueue wrapped{queue};
  const Morvane80211EventBlock block{
      .invoke = [](void* context, std::uint32_t code, void* data,
                   std::uint32_t) { (*static_cast<EventHandler*>(context))(static_cast<drvbus::Event>(code), data); },
      .release = [](void* context) { delete static_cast<EventHandler*>(context); },
      .context = new EventHandler{std::move(handler)}};
  const auto subscribes = [&](auto event) { return Morvane80211StartMonitoringEvent(get(), rawValue(event)) == 0; };
  if (start(get(), &wrapped, block) != 0 || !std::ranges::all_of(events, subscribes)) handle_.reset();
}

}  // namespace standins::radiantd
