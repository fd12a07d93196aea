/*
 * Stores the pairing identities of each service as credential items and mends them whenever they
 * are loaded. `loadIdentities` takes what `readItems` could decode, resolves duplicate private
 * identities, fills in missing public copies and returns the rest. Private and public identities
 * are both written through `store`, and requests for one service start from `queryFor`. All
 * monitors share one observer of the store's view, which goes with the last of them.
 */
#include "PeerFabric/Pairing/MorvaneCredstore.h"

#include <set>

#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Queues/MainQueues.h"
#include "platform/text/Unicode.h"

namespace peerlink {
namespace {

using platform::CredentialStatus, platform::credentialStoreStatusDescription;

// The labels are kept in stored items: after a change, `Items::add` would ignore everything stored
// under the old ones.
constexpr auto privateLabel = "private";
constexpr auto publicLabel = "public";
/// Marks this device's copy of a synchronised item, which keeps the pairing when the other device's item goes.
constexpr auto publicLocalLabel = "public_local";

}  // namespace

/// The well-formed items of one service.
struct MorvaneCredstore::Items {
  std::vector<PrivateIdentity> own;
  std::map<platform::UUID, PublicIdentity> synchronized;
  std::map<platform::UUID, PublicIdentity> local;

  /// Ignores an item with an unknown label, and a "private" one that another device has made up. Throws for an item
  /// whose data does not fit its label.
  void add(const platform::CredentialItem& item) {
    const bool isOwn = item.label == privateLabel && !item.isSynchronizable;
    if (isOwn) own.push_back(decodeValue<PrivateIdentity>(item.data.bytes()));
    if (item.label != publicLabel && item.label != publicLocalLabel) return;
    const auto device = decodeValue<PublicIdentity>(item.data.bytes());
    (item.label == publicLabel ? synchronized : local).insert_or_assign(device.identity.identifier, device);
  }
};

KeyStorage::Token MorvaneCredstore::monitorUpdates(const NANServiceName& service, std::function<void()> handler) {
  const auto token = tokens_.allocate().value();
  credstoreMonitors_.emplace(token, Monitor{service, std::move(handler)});
  // If registering failed earlier, the observer is still invalid and this call tries again. The
  // caller gets a token either way.
  if (viewChanges_.isValid()) return token;
  // The weak reference keeps the observer, which is a member, from keeping its own store alive. It
  // also means that the object must be owned by a `shared_ptr`.
  viewChanges_ = {platform::credstore::viewChangeNotice(credstoreView_), nanMain(),
                  weakly(weak_from_this(), &MorvaneCredstore::announceChange)};
  if (!viewChanges_.isValid()) {
    pairingLogger.logError("Failed to start monitoring credstore updates with error: {}",
                           notificationStatusDescription(viewChanges_.status()));
  }
  return token;
}

void MorvaneCredstore::cancelMonitoring(Token token) {
  credstoreMonitors_.erase(token);
  tokens_.release(token);
  if (credstoreMonitors_.empty()) viewChanges_ = {};
}

void MorvaneCredstore::announceChange() const {
  pairingLogger.logInfo("Received credstore updated notification");
  // Goes through a copy, as a handler may add or cancel monitors and so change the map. Each
  // handler runs, whichever service has changed.
  for (const auto monitors = credstoreMonitors_; const auto& [token, monitor] : monitors) monitor.handler();
}

std::optional<KeyStorage::Identities> MorvaneCredstore::loadIdentities(const NANServiceName& service) {
  auto items = readItems(service);
  if (!items) return std::nullopt;

  Identities result;
  // None of several private identities is preferred: all are deleted, and the result then has no
  // private identity. If a deletion fails, the load fails.
  if (items->own.size() > 1 && !deleteAll(items->own, service)) return std::nullopt;
  if (items->own.size() == 1) {
    const auto& own = result.privateIdentity.emplace(items->own.front());
    // If this write fails the identity is still used, and the next load tries again.
    if (!items->synchronized.contains(own.identity.identifier)) {
      storePublicIdentity(own.publicIdentity(), service, /*synchronize=*/true);
    }
  }
  // Comes before caching, so that our own identity is neither cached as another device's nor
  // returned. After duplicates, this also drops the public items of the deleted identities, which
  // `items` still holds.
  for (const auto& own : items->own) {
    items->synchronized.erase(own.identity.identifier);
    items->local.erase(own.identity.identifier);
  }

  // Must precede `merge`, which moves local entries into `synchronized`. With A and B synchronised
  // and B and C local, A gets cached, and the merge then gives A, B and C, with B in its
  // synchronised form.
  cacheLocally(*items, service);
  items->synchronized.merge(items->local);
  for (const auto& [identifier, device] : items->synchronized) result.publicIdentities.push_back(device);
  return result;
}

auto MorvaneCredstore::readItems(const NANServiceName& service) const -> std::optional<Items> {
  auto found = platform::credstore::copyMatching(queryFor(service));
  // Items whose key is lost would bar the service for ever. The user's other devices still have their own identities,
  // and get our new one.
  if (found.status == CredentialStatus::damaged) found.status = platform::credstore::remove(queryFor(service));
  // After damage this is the status of the removal, so a failed removal ends the load too. Finding
  // nothing is no error and gives empty `Items`.
  if (found.status != CredentialStatus::success && found.status != CredentialStatus::itemNotFound) {
    pairingLogger.logError("Failed to load the identities from the credstore for {} with error: {}", service,
                           credentialStoreStatusDescription(found.status));
    return std::nullopt;
  }
  Items items;
  for (const auto& item : found.items) {
    try {
      items.add(item);
    } catch (const WiFiError&) {
      // Removes just the bad item. If that fails, the item is still left out of the result and the
      // load goes on.
      const auto status = platform::credstore::remove(platform::CredentialQuery::naming(item));
      if (status == CredentialStatus::success) continue;
      pairingLogger.logError("Failed to remove badly formed identity for {} with error: {}", service,
                             credentialStoreStatusDescription(status));
    }
  }
  return items;
}

bool MorvaneCredstore::deleteAll(const std::vector<PrivateIdentity>& duplicates, const NANServiceName& service) {
  pairingLogger.logError("Found multiple private identities for {}. Will remove all private identities found", service);
  // Stops at the first failure: if the second of three cannot be deleted, the third stays too, and
  // the next load finds those two.
  return std::ranges::all_of(duplicates, [&](const auto& own) { return deletePrivateIdentity(own, service); });
}

void MorvaneCredstore::cacheLocally(const Items& items, const NANServiceName& service) {
  auto uncached = items.synchronized;
  for (const auto& [identifier, device] : items.local) uncached.erase(identifier);
  if (uncached.empty()) return;
  pairingLogger.log("Caching {} public identities to the local credstore", uncached.size());
  for (const auto& [identifier, device] : uncached) {
    if (storePublicIdentity(device, service, /*synchronize=*/false)) continue;
    pairingLogger.logError("Failed to cache public identity {} to local credstore", identifier);
  }
}

/// A service that knows no other device is paired with none, so nobody misses its identity. Like the store, this tells
/// apart equal names that are composed differently.
void MorvaneCredstore::makeRoom() {
  // Services are grouped without regard to case because `queryFor` ignores it too. Otherwise a
  // deletion could take items that were counted under another spelling.
  const auto textOf = [](const NANServiceName& service) { return platform::lowercased(service.string()); };
  // Collects accounts, which are device identifiers, in a set because one device can have several
  // items here. Our private and public items count once, and one other device makes it two.
  std::map<std::string, std::set<std::string>> devices;
  std::vector<NANServiceName> unpaired;  // The oldest item comes first, as in the store.
  for (const auto& item : platform::credstore::copyMatching({.accessGroup = credstoreAccessGroup_}).items) {
    const auto service = NANServiceName::validate(item.service);
    if (!service) continue;
    devices[textOf(*service)].insert(item.account);
    if (item.label == privateLabel) unpaired.push_back(*service);
  }
  std::erase_if(unpaired, [&](const auto& service) { return devices.at(textOf(service)).size() > 1; });
  // At 64 one service has to go, and the identity about to be stored can bring the count back to
  // 64. If all of them are being monitored, none is deleted.
  if (unpaired.size() < mostUnpairedServices) return;
  const auto oldest = std::ranges::find_if(unpaired, [&](const auto& service) {
    return std::ranges::none_of(credstoreMonitors_,
                                [&](const auto& entry) { return textOf(entry.second.service) == textOf(service); });
  });
  if (oldest != unpaired.end()) deleteIdentities(*oldest);
}

bool MorvaneCredstore::storePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) {
  // Done first, as the new identity may have no paired device yet and would then be counted
  // itself.
  makeRoom();
  return store({.label = privateLabel, .isThisDeviceOnly = true, .data = identity.binaryRepresentation()},
               identity.identity, service);
}

bool MorvaneCredstore::storePublicIdentity(const PublicIdentity& identity, const NANServiceName& service,
                                           bool synchronize) {
  return store({.label = synchronize ? publicLabel : publicLocalLabel,
                .isSynchronizable = synchronize,
                .syncViewHint = credstoreView_,
                .data = identity.binaryRepresentation()},
               identity.identity, service);
}

bool MorvaneCredstore::store(platform::CredentialItem item, const PairingIdentity& identity,
                             const NANServiceName& service) const {
  item.accessGroup = credstoreAccessGroup_;
  item.service = service.string();
  item.account = identity.identifier.description();
  item.isInvisible = true;
  auto status = platform::credstore::add(item);
  // Storing an identity again replaces the data of the item already there.
  if (status == CredentialStatus::duplicateItem) status = platform::credstore::update(item);
  if (status == CredentialStatus::success) return true;
  pairingLogger.logError("Failed to add the generated {} identity to the credstore for {} with error: {}",
                         item.label == privateLabel ? "private" : "public", service,
                         credentialStoreStatusDescription(status));
  return false;
}

void MorvaneCredstore::deleteIdentities(const NANServiceName& service) {
  const auto status = platform::credstore::remove(queryFor(service));
  if (status == CredentialStatus::success) return;
  pairingLogger.logError("Failed to delete all device identities from the credstore for {} with error: {}", service,
                         credentialStoreStatusDescription(status));
}

bool MorvaneCredstore::deletePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) {
  auto query = queryFor(service);
  // Names no label, so the private item and both public ones go together.
  query.account = identity.identity.identifier.description();
  const auto status = platform::credstore::remove(query);
  if (status == CredentialStatus::success) return true;
  pairingLogger.logError("Failed to delete the device identity {} from the credstore for {} with error: {}",
                         *query.account, service, credentialStoreStatusDescription(status));
  // An item already gone is logged but counts as deleted, so a load that clears duplicates can go
  // on.
  return status == CredentialStatus::itemNotFound;
}

platform::CredentialQuery MorvaneCredstore::queryFor(const NANServiceName& service) const {
  return {.accessGroup = credstoreAccessGroup_, .service = service.string(), .ignoresCaseOfService = true};
}

}  // namespace peerlink
