#include "zevovaze/Clients/UIClients.h"

#include "platform/msgport/Entitlements.h"

namespace zevovaze {

// This machine has no location services that could ask the user, so only the right to bypass them counts.
bool UIClient::isBlockedFromBSSIDs() const {
  return !msgport::isEntitled(connection->peer(), "morvanesys.wifi.bypass-location-services");
}

void UIClients::add(std::shared_ptr<UIClient> client) { clients_.push_back(std::move(client)); }

void UIClients::remove(const UIClient& client) {
  std::erase_if(clients_, [&](const auto& each) { return each.get() == &client; });
}

const UIClient* UIClients::owner(const UUID& joinUUID) const {
  for (const auto& client : clients_) {
    if (client->isMonitoring && client->joinUUID == joinUUID) return client.get();
  }
  return nullptr;
}

}  // namespace zevovaze
