#pragma once

#include "platform/files/SaveSchedule.h"
#include "standins/radiantd/KnownNetworksFile.h"
#include "standins/radiantd/Settings.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// Returns when a user has last chosen the network. Choices are in their true order, however wrong the clock was.
std::optional<double> lastChosenAt(const RdNetworkProfile& profile);

/// What the machine remembers across restarts: its known networks, their passwords, and the hotspots of phones. A
/// change shows at once and completes when it is stored, or with the error that a full disk gives. It is then stored
/// once there is room. Passwords are only in the credential store.
class KnownNetworks {
 public:
  KnownNetworks(const SerialQueue& queue, std::function<void()> changed);

  /// Includes the networks of the settings, which cannot be forgotten.
  const std::vector<RdNetworkProfile>& all() const { return all_; }
  const RdNetworkProfile* find(const SSID& ssid) const { return RdFindNetworkProfile(all_, ssid); }
  bool isManaged(const SSID& ssid) const { return RdFindNetworkProfile(stored_.managed, ssid) != nullptr; }
  void setManaged(const std::vector<Settings::Account>& accounts);

  /// Lets `note` enter what a join has shown if its network is of the settings. The domain is that of a Passpoint join.
  void changeManaged(const SSID& ssid, const std::string& domainName,
                     const std::function<void(RdNetworkProfile&)>& note);

  /// If there is no room for a new network, the user with the most networks loses the longest unused one of theirs. The
  /// cloud account of `cloudUser` is to hear of the network.
  void remember(const RdNetworkProfile& profile, std::optional<std::uint32_t> cloudUser, Completion done = {});
  /// The network's password goes with it.
  void forget(const SSID& ssid, Completion done = {});

  /// Gives `tell` what users' cloud accounts are to hear, again and again until it returns true.
  void tellCloud(const std::function<bool(const CloudNews&, const RdNetworkProfile&)>& tell);

  void setPassword(const SSID& ssid, std::optional<Password> password, Completion done = {});
  void findPassword(const SSID& ssid, UniqueFunction<void(wifiCredstore::Found<Password>)> done);

  /// Returns null unless a phone has switched this hotspot on for a join, whether or not it is a known network.
  const Hotspot* findHotspot(const SSID& ssid) const;
  void addHotspot(const Hotspot& hotspot);

 private:
  void makeRoom();
  void save(Completion done);
  void saveAll();
  void merge();
  void write(UniqueFunction<Outcome()> job, Completion done);

  const std::function<void()> changed_;
  KnownNetworksFile stored_;
  bool mayReplaceFile_ = true;  ///< It is false if the file may hold networks that could not be read.
  std::vector<RdNetworkProfile> all_;
  std::vector<Completion> unsaved_;  ///< One for each change that waits for the next writing.
  bool isSaving_ = false;
  Worker worker_;

  // These belong to the worker's queue.
  KnownNetworksFile file_;
  std::int32_t fileStatus_ = 0;
  SaveSchedule fileSaving_{worker_.queue, [this] { return (fileStatus_ = file_.write()) == 0; }};
  wifiCredstore::Writer secrets_{worker_.queue};
};

}  // namespace standins::radiantd
