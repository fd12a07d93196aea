/*
 * Keeps one service's paired devices in memory by identifier, and reloads them from the credstore
 * when it reports a change or when a search finds no match.
 */
#include "PeerFabric/Pairing/PairedDevices.h"

#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

std::shared_ptr<PairedDevices> PairedDevices::watching(NANServiceName service, std::shared_ptr<KeyStorage> credstore,
                                                       const std::vector<PublicIdentity>& loaded) {
  auto devices = std::make_shared<PairedDevices>();
  devices->insert(loaded);
  // A strong reference here would keep the set alive through its own monitor, which the destructor
  // is there to cancel.
  const auto token = credstore->monitorUpdates(service, weakly(std::weak_ptr{devices}, &PairedDevices::reload));
  devices->source_ = {std::move(service), std::move(credstore), token};
  return devices;
}

PairedDevices::~PairedDevices() {
  if (source_) source_->credstore->cancelMonitoring(source_->monitorCredstoreUpdatesToken);
}

std::vector<PublicIdentity> PairedDevices::reload() {
  auto loaded = source_ ? source_->credstore->loadIdentities(source_->serviceName) : std::nullopt;
  if (!loaded) return {};
  auto changed = std::move(loaded->publicIdentities);
  // Leaves what is new or different. Devices missing from the load stay in the set.
  std::erase_if(changed, [this](const PublicIdentity& device) {
    const auto known = publicIdentities_.find(device.identity.identifier);
    return known != publicIdentities_.end() && known->second == device;
  });
  insert(changed);
  if (const auto handler = updatedPairedDevicesHandler; handler && !changed.empty()) handler();
  return changed;
}

std::optional<PublicIdentity> PairedDevices::firstPairedDevice(
    const std::function<bool(const PublicIdentity&)>& matches) {
  for (const auto& [identifier, device] : publicIdentities_) {
    if (matches(device)) return device;
  }
  if (platform::now() < nextSearch_) return std::nullopt;
  const auto changed = reload();
  // After a reload without news, searches that miss return at once for a second, so a run of
  // unknown peers does not cause a load each time.
  if (changed.empty()) nextSearch_ = platform::now() + 1s;
  // The unchanged devices were already tried above.
  for (const auto& device : changed) {
    if (matches(device)) return device;
  }
  return std::nullopt;
}

void PairedDevices::insert(const std::vector<PublicIdentity>& devices) {
  for (const auto& device : devices) publicIdentities_.insert_or_assign(device.identity.identifier, device);
}

}  // namespace peerlink
