#include "frameworks/skyshelf/Engine.h"

#include <set>

#include "platform/errors/ErrorNumber.h"
#include "platform/system/Directories.h"
#include "platform/system/Users.h"
#include "platform/text/Unicode.h"

namespace skyshelf {

using namespace platform;
using wavekit::Security;

Engine::Engine(Callbacks& callbacks, const std::string& clientIdentifier, SerialQueue queue)
    : callbacks_{callbacks},
      seenFile_{stateDirectory() / "skyshelf" / (clientIdentifier + ".json")},
      queue_{std::move(queue)} {}

void Engine::schedule() {
  loggingFailure([&] {
    Files::current().makeDirectories(accountFolder(), Files::privateDirectory);
    storeWatch_ = Files::current().watch(storeFile(), queue_, [this] { loggingFailure([this] { receive(); }); });
    isRunning_ = true;
    receive();
  });
}

void Engine::unschedule() {
  saving_.saveNow();
  storeWatch_ = nullptr;
  isRunning_ = false;
}

void Engine::mergeKnownNetworksToCloud() {
  // Before the store has the client's own changes, a merge would undo them.
  saving_.saveNow();
  loggingFailure([this] {
    if (receive() && unsent_.empty()) merge();
  });
}

void Engine::addNetworkToCloud(const RdNetworkProfile& profile) {
  const auto record = callbacks_.profileToCloudRecord(profile);
  if (record) send({{std::string{asText(profile.ssidData)}, record}});
}

void Engine::removeNetworkFromCloud(const wavekit::SSID& ssid) {
  if (isValidUTF8(asText(ssid))) send({{std::string{asText(ssid)}, std::nullopt}});
}

std::optional<Dictionary> Engine::copyCompleteKVS(StoreKind kind) {
  Dictionary records;
  loggingFailure([&] {
    for (const auto& [name, entry] : readEntries(storeFile(kind))) {
      if (entry.record) records.set(name, *entry.record);
    }
  });
  return records.empty() ? std::nullopt : std::optional{std::move(records)};
}

std::int32_t Engine::loggingFailure(const std::function<void()>& work) {
  try {
    work();
    return 0;
  } catch (const FileError& error) {
    callbacks_.log(std::string{"Cloud sync failed: "} + error.what());
    return error.number;
  }
}

bool Engine::receive() {
  const auto seenBefore = readEntries(seenFile_);
  auto seen = seenBefore;
  bool isComplete = true;
  for (const auto& [name, entry] : readEntries(storeFile())) {
    if (unsent_.contains(name)) continue;  // The client's own change will replace this one.
    const auto known = seen.find(name);
    // A removal concerns only those who have seen the network in the cloud. Others may have joined it since.
    if (known == seen.end() ? !entry.record : known->second.record == entry.record) continue;
    isComplete = deliver(name, entry, seen);
    if (!isComplete) break;
  }
  if (seen != seenBefore) writeEntries(seenFile_, std::move(seen));
  return isComplete;
}

bool Engine::deliver(const std::string& name, const Entry& entry, Entries& seen) {
  const auto ssid = copyOf(asBytes(name));
  const auto before = seen.find(name);
  auto former = before != seen.end() ? before->second.formerSecurity : Security::none;
  if (!entry.record) {
    const auto profiles = callbacks_.copyLocalNetworks();
    if (!profiles || !callbacks_.removeLocalNetwork(ssid)) return false;
    if (const auto* removed = RdFindNetworkProfile(*profiles, ssid)) former = removed->security;
  } else if (const auto profile = callbacks_.cloudRecordToProfile(*entry.record);
             !profile || profile->ssidData != ssid) {
    callbacks_.log("Ignoring a cloud record that does not describe the network under whose name it is stored");
  } else if (!callbacks_.addLocalNetwork(ssid, *entry.record, former)) {
    return false;
  }
  seen[name] = {entry.modifiedAt, entry.record, former};
  return true;
}

void Engine::merge() {
  const auto profiles = callbacks_.copyLocalNetworks();
  if (!profiles) return;
  const auto stored = readEntries(storeFile());

  std::set<std::string> localNames;
  Changes changes;
  for (const auto& profile : *profiles) {
    const auto& name = *localNames.emplace(asText(profile.ssidData)).first;
    const auto entry = stored.find(name);
    if (entry != stored.end() && entry->second.record) continue;
    if (profile.userID.value_or(rootUserID) != rootUserID && profile.userID != currentUserID()) continue;
    if (familyOf(profile.security) == wavekit::SecurityFamily::personal && !callbacks_.hasCredential(profile)) continue;
    if (auto record = callbacks_.profileToCloudRecord(profile)) changes[name] = std::move(record);
  }
  if (!changes.empty()) send(std::move(changes));

  auto seen = readEntries(seenFile_);
  for (const auto& [name, entry] : stored) {
    if (entry.record && !localNames.contains(name) && !deliver(name, entry, seen)) return;
  }
}

void Engine::send(Changes changes) {
  changes.merge(unsent_);
  unsent_ = std::move(changes);
  saving_.saveNow();
}

bool Engine::writeUnsent() {
  if (unsent_.empty()) return true;
  const auto error = loggingFailure([&] {
    const auto lock = Files::current().lock(accountFolder() / "networks.lock");
    auto stored = readEntries(storeFile());
    auto seen = readEntries(seenFile_);
    for (const auto& [name, record] : unsent_) seen[name] = stored[name] = {Date{referenceTime()}, record};
    writeEntries(storeFile(), std::move(stored));
    writeEntries(seenFile_, std::move(seen));
  });
  // A full disk will have room again, but a damaged store stays damaged.
  if (error != 0 && error != errors::invalidArgument) return false;
  unsent_.clear();
  return true;
}

}  // namespace skyshelf
