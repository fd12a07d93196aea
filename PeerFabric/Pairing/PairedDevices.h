#pragma once

#include <map>
#include <memory>

#include "PeerFabric/Pairing/KeyStorage.h"

namespace peerlink {

/// The public identities of the devices that are paired for one service. The set follows its storage but never
/// shrinks: a device that is unpaired stays trusted until the publish or subscribe that holds the set ends.
class PairedDevices {
 public:
  /// Makes a set that is reloaded whenever `credstore` changes.
  static std::shared_ptr<PairedDevices> watching(NANServiceName service, std::shared_ptr<KeyStorage> credstore,
                                                 const std::vector<PublicIdentity>& loaded);

  PairedDevices() = default;  ///< An empty set that has no storage.
  PairedDevices(const PairedDevices&) = delete;
  ~PairedDevices();

  /// Takes new and changed identities from the storage, and gives them.
  std::vector<PublicIdentity> reload();

  /// Reloads once if no known device matches, so the handler may run during this call. Any neighbour can cause that, so
  /// a reload that has brought nothing new is not repeated within a second.
  std::optional<PublicIdentity> firstPairedDevice(const std::function<bool(const PublicIdentity&)>& matches);

  std::string description() const { return fmt::format("{} devices", publicIdentities_.size()); }

  /// Is called after a reload that added or replaced an identity.
  std::function<void()> updatedPairedDevicesHandler;

 private:
  struct Source {
    NANServiceName serviceName;
    std::shared_ptr<KeyStorage> credstore;
    KeyStorage::Token monitorCredstoreUpdatesToken;
  };

  void insert(const std::vector<PublicIdentity>& devices);

  std::map<platform::UUID, PublicIdentity> publicIdentities_;
  std::optional<Source> source_;
  TimePoint nextSearch_;  ///< When the storage may be searched again for an unknown device.
};

}  // namespace peerlink
