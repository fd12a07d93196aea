#pragma once

#include <map>

#include "PeerFabric/Identifiers/IDPool.h"
#include "PeerFabric/Pairing/KeyStorage.h"
#include "platform/credstore/CredentialStore.h"
#include "platform/notices/Notices.h"

namespace peerlink {

/// The key storage over the system's credential store, with one item for each identity. The system copies "public"
/// items between the devices of a user, and that is what pairs them.
///
/// Every load also repairs the service's items. Each step of that is one atomic request and leaves a state that the
/// next load can continue from, so the daemon may be killed at any moment.
class MorvaneCredstore : public KeyStorage, public std::enable_shared_from_this<MorvaneCredstore> {
 public:
  static constexpr auto daemonAccessGroup = "morvanesys.peerlinkd";
  static constexpr auto homeDevicesView = "HomeDevices";

  /// Any client can think up services. Once so many are paired with no other device, the oldest one that does not run
  /// loses its identity to a new one.
  static constexpr std::size_t mostUnpairedServices = 64;

  explicit MorvaneCredstore(std::string accessGroup = daemonAccessGroup, std::string view = homeDevicesView)
      : credstoreAccessGroup_{std::move(accessGroup)}, credstoreView_{std::move(view)} {}

  Token monitorUpdates(const NANServiceName& service, std::function<void()> handler) override;
  void cancelMonitoring(Token token) override;

  /// Our own public identity is never among those that it gives.
  std::optional<Identities> loadIdentities(const NANServiceName& service) override;
  bool storePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) override;
  bool storePublicIdentity(const PublicIdentity& identity, const NANServiceName& service, bool synchronize) override;
  void deleteIdentities(const NANServiceName& service) override;
  /// Also deletes the public items of the identity.
  bool deletePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) override;

 private:
  struct Items;
  struct Monitor {
    NANServiceName service;
    std::function<void()> handler;
  };

  platform::CredentialQuery queryFor(const NANServiceName& service) const;
  bool store(platform::CredentialItem item, const PairingIdentity& identity, const NANServiceName& service) const;
  std::optional<Items> readItems(const NANServiceName& service) const;
  bool deleteAll(const std::vector<PrivateIdentity>& duplicates, const NANServiceName& service);
  void cacheLocally(const Items& items, const NANServiceName& service);
  void makeRoom();
  void announceChange() const;

  const std::string credstoreAccessGroup_;
  const std::string credstoreView_;
  IDPool<Token> tokens_;
  std::map<Token, Monitor> credstoreMonitors_;
  platform::NoticeObserver viewChanges_;  ///< Registered only while there are monitors.
};

}  // namespace peerlink
