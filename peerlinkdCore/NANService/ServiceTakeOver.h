#pragma once

#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "peerlinkdCore/NANService/ClientReference.h"
#include "peerlinkdCore/NANService/NANEngineLog.h"

namespace peerlink {

template <class Delegate>
Proxy<Delegate> proxyFor(const ClientReference<Delegate>& client) {
  const auto* session = std::get_if<0>(&client);
  return session != nullptr ? (*session)->template remoteObjectProxy<Delegate>() : Proxy{std::get<1>(client)};
}

/// Lets a new service take the calls of its client's session, and stops it when that client goes away. Gives the
/// sessions for the service's table entry: none for a client inside the daemon.
template <class Instance>
std::vector<std::shared_ptr<MsgportSession>> takeOver(const ClientReference<typename Instance::Delegate>& client,
                                                      const std::shared_ptr<Instance>& service) {
  const auto* session = std::get_if<0>(&client);
  if (session == nullptr) return {};
  (*session)->template setExportedObject<typename Instance::Protocol>(service);
  (*session)->setInvalidationHandler(weakly(std::weak_ptr{service}, [](Instance& orphan) {
    engineLogger.log("Terminating {} because its client was invalidated", orphan);
    orphan.msgportClientProxy = {};
    orphan.stop();
  }));
  return {*session};
}

}  // namespace peerlink
