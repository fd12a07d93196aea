/*
 * Admits clients, records at most one service for each and posts events to their queues. One mutex
 * guards the availability, the list of clients and their services. The callers own the clients and
 * the broker refers to them weakly, so a released client takes its service along even without
 * `stop`.
 */
#include "platform/sharing/SharingBroker.h"

#include "platform/net/Stack.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

// Interface indexes start at 1, so 0 means that no interface has this name.
bool isInterface(const std::string& name) { return net::Stack::current().indexForName(name) != 0; }

// The task holds the client weakly, so a waiting event does not prolong its life.
void post(const std::shared_ptr<SharingBroker::Client>& client, const Value& event) {
  client->queue.async(weakly(std::weak_ptr{client}, [event](const auto& living) { living.handler(event); }));
}

}  // namespace

SharingBroker& SharingBroker::current() { return Process::current().the<SharingBroker>(); }

std::shared_ptr<SharingBroker::Client> SharingBroker::makeClient(SerialQueue queue, EventHandler handler) {
  const std::lock_guard lock{mutex_};
  if (!isAvailable_) return nullptr;
  auto client = std::make_shared<Client>(Client{std::move(queue), std::move(handler)});
  // Expired clients are removed only here, so the loops elsewhere must skip them.
  std::erase_if(clients_, [](const auto& known) { return known.expired(); });
  clients_.push_back(client);
  return client;
}

bool SharingBroker::start(const std::shared_ptr<Client>& client, Service service) {
  if (!isInterface(service.options[interfaceNameKey].as<std::string>().value_or(""))) return false;
  // Only a bridge has its external interface checked.
  if (service.type == Type::bridge && !isInterface(service.externalInterface.value_or(""))) return false;
  const std::lock_guard lock{mutex_};
  // A client that already runs a service is refused without an event, and its service goes on.
  if (!isAvailable_ || client->service) return false;
  client->service = std::move(service);
  post(client, Dictionary{{responseKey, started}});
  return true;
}

bool SharingBroker::stop(Client& client) {
  const std::lock_guard lock{mutex_};
  // The service ends even if the broker is unavailable, but the result is then false, as it is
  // when nothing was running.
  return std::exchange(client.service, std::nullopt) && isAvailable_;
}

std::vector<SharingBroker::Service> SharingBroker::runningServices() const {
  const std::lock_guard lock{mutex_};
  std::vector<Service> services;
  for (const auto& known : clients_) {
    if (const auto client = known.lock(); client && client->service) services.push_back(*client->service);
  }
  return services;
}

void SharingBroker::setAvailable(bool isAvailable) {
  const std::lock_guard lock{mutex_};
  // Running services stay listed and still get reports. Only new clients and starts are refused.
  isAvailable_ = isAvailable;
}

void SharingBroker::report(const Value& event) const {
  const std::lock_guard lock{mutex_};
  for (const auto& known : clients_) {
    if (const auto client = known.lock(); client && client->service) post(client, event);
  }
}

}  // namespace platform
