#pragma once

#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"
#include "peerlinkdCore/NANService/ServiceTable.h"

namespace peerlink {

template <class Delegate>
Proxy<Delegate> proxyFor(const ClientReference<Delegate>& client) {
  const auto* session = std::get_if<0>(&client);
  return session != nullptr ? (*session)->template remoteObjectProxy<Delegate>() : Proxy{std::get<1>(client)};
}

/// Lets a service take the calls of a client's session, and stops it when that client goes away. `clientName` is for
/// the log. Gives the sessions for the service's table entry: none for a client inside the daemon.
template <class Instance>
std::vector<std::shared_ptr<MsgportSession>> takeOver(const ClientReference<typename Instance::Delegate>& client,
                                                      const std::shared_ptr<Instance>& service,
                                                      std::string_view clientName = "its client") {
  const auto* session = std::get_if<0>(&client);
  if (session == nullptr) return {};
  (*session)->template setExportedObject<typename Instance::Protocol>(service);
  (*session)->setInvalidationHandler(weakly(std::weak_ptr{service}, [clientName](Instance& orphan) {
    engineLogger.log("Terminating {} because {} was invalidated", orphan, clientName);
    orphan.stop();
  }));
  return {*session};
}

/// Enters a new service into its table and starts it for its client. `tableDidChange` drops the service again if NAN
/// cannot be switched on. A service that cannot start is handed to `dismiss`, and the caller gets the error.
template <class Key, class Instance>
void insertAndStart(ServiceTable<Key, Instance>& table, const Key& key, const std::shared_ptr<Instance>& service,
                    const ClientReference<typename Instance::Delegate>& client, auto tableDidChange, auto dismiss) {
  table.insert(key, service, takeOver(client, service));
  tableDidChange();
  // The client is set only now, and taken back after a failure, so that the error is all that it hears of a service
  // that has never started.
  service->msgportClientProxy = proxyFor(client);
  try {
    service->start();
  } catch (const WiFiError& error) {
    engineLogger.logError("Attempt to create service {} failed because of {}", *service, error);
    service->msgportClientProxy = {};
    if (table.find(key) == service) dismiss(*service);
    throw;
  }
}

}  // namespace peerlink
