#pragma once

#include "frameworks/wavekit/DaemonMsgport.h"
#include "platform/msgport/Connection.h"
#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// The state of which each client has a copy, and the clients to which its changes go.
class PublishedState {
 public:
  const RdInterface& interface() const { return *state_.interface; }
  void publish(const StateUpdate& update);
  /// Publishes the interface if `change` makes a difference.
  void changeInterface(const std::function<void(RdInterface&)>& change);

  void addClient(const std::shared_ptr<msgport::Connection>& connection, bool seesBSSIDs);
  void removeClient(const msgport::Connection& connection);

 private:
  struct Client {
    std::shared_ptr<msgport::Connection> connection;
    bool seesBSSIDs = false;

    void send(StateUpdate update) const;
  };

  StateUpdate state_{.interface = RdInterface{}};
  std::vector<Client> clients_;
};

}  // namespace standins::radiantd
