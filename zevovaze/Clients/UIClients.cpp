/*
 * Looks up a client's access to BSSIDs by its connection's peer, and edits the client list, where
 * removal goes by address.
 */
#include "zevovaze/Clients/UIClients.h"

#include "frameworks/wavekit/Functions.h"

namespace zevovaze {

bool UIClient::isBlockedFromBSSIDs() const { return locationServicesBlockBSSIDAccess(connection->peer()); }

void UIClients::add(std::shared_ptr<UIClient> client) { clients_.push_back(std::move(client)); }

void UIClients::remove(const UIClient& client) {
  std::erase_if(clients_, [&](const auto& each) { return each.get() == &client; });
}

}  // namespace zevovaze
