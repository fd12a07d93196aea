#pragma once

#include "frameworks/wavekit/Functions.h"
#include "frameworks/wavekit/UIProxyMsgport.h"
#include "platform/msgport/Connection.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// One connected UI client, and what it has asked for.
struct UIClient {
  std::shared_ptr<msgport::Connection> connection;
  std::string processName;
  bool isMonitoring = false;
  bool isScanning = false;

  /// Tells whether location services keep BSSIDs from this client.
  bool isBlockedFromBSSIDs() const { return locationServicesBlockBSSIDAccess(connection->peer()); }
};

/// The connected UI clients, oldest first.
class UIClients {
 public:
  void add(std::shared_ptr<UIClient> client) { clients_.push_back(std::move(client)); }
  void remove(const UIClient& client) {
    std::erase_if(clients_, [&](const auto& each) { return each.get() == &client; });
  }
  const std::vector<std::shared_ptr<UIClient>>& all() const { return clients_; }

  /// Sends an event of `UIProxyEvents` to every monitoring client.
  template <auto event>
  void broadcast(const auto&... argument) const {
    for (const auto& client : clients_) {
      if (client->isMonitoring) client->connection->template call<event>(argument...);
    }
  }

 private:
  std::vector<std::shared_ptr<UIClient>> clients_;
};

}  // namespace zevovaze
