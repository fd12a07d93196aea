#pragma once

#include <map>

#include "PeerFabric/Pairing/KeyStorage.h"

namespace peerlink {

/// A key storage that keeps what it is given in memory. It repairs nothing, and calls its handlers during each change.
class InMemoryCredstore : public KeyStorage {
 public:
  Token monitorUpdates(const NANServiceName& service, std::function<void()> handler) override;
  void cancelMonitoring(Token token) override { credstoreMonitors_.erase(token); }

  std::optional<Identities> loadIdentities(const NANServiceName& service) override;
  bool storePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) override;
  bool storePublicIdentity(const PublicIdentity& identity, const NANServiceName& service, bool synchronize) override;
  void deleteIdentities(const NANServiceName& service) override;
  bool deletePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) override;

 private:
  void announceChange() const;

  std::map<NANServiceName, Identities> storage_;
  Token nextToken_ = 0;
  std::map<Token, std::function<void()>> credstoreMonitors_;
};

}  // namespace peerlink
