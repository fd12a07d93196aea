/*
 * Keeps one verdict per watched service and shares it among the clients that watch it. The first
 * watcher has the service evaluated, later ones are told the stored verdict, and the last to leave
 * removes the entry. `update` evaluates all entries again, and one timer calls it when the
 * earliest temporary refusal ends.
 */
#include "peerlinkdCore/FennelMonitors/AvailabilityMonitors.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "peerlinkdCore/FennelTraffic/TrafficRegistrations.h"

namespace peerlink {

void AvailabilityMonitors::addMonitor(const Service& service, ClientID client,
                                      const platform::msgport::Proxy<Delegate>& delegate) {
  auto& monitor = monitors_[service];
  if (monitor.watchers.empty()) {
    monitor.conflictError = evaluate(service);
    interfaceLogger.log("New client started monitoring availability for {}, {} available", service,
                        monitor.conflictError ? "not" : "now");
  }
  monitor.watchers.emplace(client, delegate);
  delegate.call<&Delegate::availabilityUpdated>(service, monitor.conflictError);
}

void AvailabilityMonitors::removeMonitor(const Service& service, ClientID client) {
  const auto found = monitors_.find(service);
  if (found == monitors_.end()) return;
  found->second.watchers.erase(client);
  if (!found->second.watchers.empty()) return;
  interfaceLogger.log("All clients stopped monitoring availability for {}", service);
  monitors_.erase(found);
}

void AvailabilityMonitors::update() {
  // The earliest end is sought anew over all services, so the old one must be forgotten before the
  // loop.
  nextUpdateAt_ = TimePoint::distantFuture();
  nextUpdate_ = {};
  for (auto& [service, monitor] : monitors_) {
    auto conflictError = evaluate(service);
    // Only the presence of an error is compared, so a changed reason is neither stored nor sent.
    if (conflictError.has_value() == monitor.conflictError.has_value()) continue;
    interfaceLogger.log("Notifying clients that {} is {} available", service, conflictError ? "not" : "now");
    monitor.conflictError = std::move(conflictError);
    for (const auto& [client, delegate] : monitor.watchers) {
      delegate.call<&Delegate::availabilityUpdated>(service, monitor.conflictError);
    }
  }
}

std::optional<platform::ErrorObject> AvailabilityMonitors::evaluate(const Service& service) {
  auto refusal = registrations_.availabilityConflict(service);
  if (!refusal) return std::nullopt;
  // Refusals that end in 30 and then in 10 seconds set the timer twice and leave it at 10. In the
  // opposite order the second changes nothing.
  if (refusal->endsAt && *refusal->endsAt < nextUpdateAt_) {
    nextUpdateAt_ = *refusal->endsAt;
    nextUpdate_ = {nextUpdateAt_ - now(), fennelMain(), [this] { update(); }};
  }
  return std::move(refusal->error);
}

}  // namespace peerlink
