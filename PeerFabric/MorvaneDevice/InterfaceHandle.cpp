#include "PeerFabric/MorvaneDevice/InterfaceHandle.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/MorvaneDevice/DeviceLog.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "WlanCtl/Morvane80211API.h"
#include "platform/drvbus/InterfaceRecords.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using ResetState = drvbus::morvane80211_chip_reset::State;

morvane80211req requestRecord(drvbus::Request request, MutableBytes buffer) {
  return {.req_type = rawValue(request),
          .req_len = static_cast<std::uint32_t>(buffer.size()),
          .req_data = buffer.empty() ? nullptr : buffer.data()};
}

void deliver(const EventSubscription& subscription, std::int32_t code, ByteView payload) {
  if (const auto handler = subscription.lock()) (*handler)(code, payload);
}

/// Tells a link that its interface has gone or returned, with the same event as for a chip reset.
void deliverReset(const EventSubscription& subscription, ResetState state) {
  deliver(subscription, rawValue(drvbus::Event::resetInterface), platform::bytesOf(state));
}

}  // namespace

InterfaceHandle::InterfaceHandle(std::string name, WiFiInterfaceRole role, drvbus::Service service)
    : name{std::move(name)}, role{role}, service_{std::move(service)} {
  Morvane80211Ref opened = nullptr;
  throwIfFailed(Morvane80211Open(&opened));
  reference_.reset(opened);
  throwIfFailed(Morvane80211BindToInterfaceWithService(opened, service_.id(), this->name.c_str(), 0));
}

void InterfaceHandle::get(drvbus::Request request, MutableBytes buffer) const {
  auto envelope = requestRecord(request, buffer);
  throwIfFailed(Morvane80211RawGet(reference_.get(), &envelope));
}

void InterfaceHandle::set(drvbus::Request request, MutableBytes record) const {
  auto envelope = requestRecord(request, record);
  throwIfFailed(Morvane80211RawSet(reference_.get(), &envelope));
}

drvbus::Service InterfaceHandle::service() const {
  const std::lock_guard lock{mutex_};
  return service_;
}

void InterfaceHandle::setService(drvbus::Service service) {
  const std::lock_guard lock{mutex_};
  service_ = std::move(service);
}

void InterfaceHandle::startEventMonitoring(const EventSubscription& subscription) {
  const std::lock_guard lock{mutex_};
  userClient_.reset();
  try {
    startLibraryMonitoring(subscription);
  } catch (const WiFiError& error) {
    driverLogger.log("Falling back to async user client for {} because {}", name, error);
    startUserClient(subscription);
  }
  subscription_ = subscription;
}

void InterfaceHandle::startLibraryMonitoring(const EventSubscription& subscription) const {
  const MorvaneQueue queue{mainQueueForRole(role)};
  const Morvane80211EventBlock block{
      .invoke =
          [](void* context, std::uint32_t code, void* data, std::uint32_t length) {
            deliver(*static_cast<EventSubscription*>(context), static_cast<std::int32_t>(code),
                    {static_cast<const std::uint8_t*>(data), length});
          },
      .release = [](void* context) { delete static_cast<EventSubscription*>(context); },
      .context = new EventSubscription{subscription},
  };
  throwIfFailed(Morvane80211RawP2PEventMonitoringInit(reference_.get(), &queue, block));
}

void InterfaceHandle::startUserClient(const EventSubscription& subscription) {
  if (role != WiFiInterfaceRole::fennel && role != WiFiInterfaceRole::nanManagement) {
    throw WiFiError{Morvane80211Status::notSupported};
  }
  const auto type =
      role == WiFiInterfaceRole::fennel ? drvbus::ConnectionType::fennelRing : drvbus::ConnectionType::nanRing;
  userClient_ =
      EventSlotClient::start(service_, type, mainQueueForRole(role), name, std::bind_front(deliver, subscription));
}

void InterfaceHandle::stopEventMonitoring(const EventSubscription& subscription) {
  const std::lock_guard lock{mutex_};
  if (subscription_.lock() != subscription.lock()) return;
  subscription_.reset();
  userClient_.reset();
  Morvane80211EventMonitoringHalt(reference_.get());
}

EventSubscription InterfaceHandle::signalRemoval() {
  const std::lock_guard lock{mutex_};
  if (subscription_.expired()) return {};
  // The task keeps this handle alive, so that the events which are already queued are delivered first.
  mainQueueForRole(role).async([self = shared_from_this(), subscription = subscription_] {
    deliverReset(subscription, ResetState::interfaceRemoved);
  });
  return subscription_;
}

void InterfaceHandle::recover(const EventSubscription& subscription) {
  const std::lock_guard lock{mutex_};
  subscription_ = subscription;  // Set now, in case the interface goes again before the task has run.
  mainQueueForRole(role).async([self = shared_from_this(), subscription] {
    if (subscription.expired()) return;
    try {
      self->startEventMonitoring(subscription);
    } catch (const WiFiError&) {
      driverLogger.logError("Failed to recover event monitoring for {}", deviceRoleText(self->role));
    }
    deliverReset(subscription, ResetState::interfaceRecreated);
  });
}

}  // namespace peerlink
