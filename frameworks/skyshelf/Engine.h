#pragma once

#include <atomic>

#include "frameworks/skyshelf/Store.h"
#include "frameworks/wavekit/RdNetworkProfile.h"
#include "platform/files/SaveSchedule.h"

/// Cloud sync of known networks. No cloud stands behind it: the account is a folder (see `accountFolder`).
namespace skyshelf {

using wavekit::RdNetworkProfile;

/// The local side, as the engine sees it. The calls come on the engine's queue and may block.
class Callbacks {
 public:
  virtual ~Callbacks() = default;

  // These two return false if the change cannot be made now. The engine then offers it again when it next looks.
  /// `former` is the security that the network had here before the cloud removed it. Until the user joins the network
  /// again, the record must not weaken that.
  virtual bool addLocalNetwork(const wavekit::SSID& ssid, const platform::Dictionary& record,
                               wavekit::Security former) = 0;
  virtual bool removeLocalNetwork(const wavekit::SSID& ssid) = 0;
  virtual bool hasCredential(const RdNetworkProfile& profile) = 0;
  /// Returns none for a record that cannot be used.
  virtual std::optional<RdNetworkProfile> cloudRecordToProfile(const platform::Dictionary& record) = 0;
  /// Returns none for a network that cannot be synced.
  virtual std::optional<platform::Dictionary> profileToCloudRecord(const RdNetworkProfile& profile) = 0;
  /// Returns none if the known networks cannot be read now.
  virtual std::optional<std::vector<RdNetworkProfile>> copyLocalNetworks() = 0;
  virtual void log(std::string_view message) = 0;
};

/// Keeps one client in step with the account's store. For each network the last write wins. The engine remembers in the
/// state directory which entries the client has seen, so a change that is made while it does not run arrives later.
///
/// All calls but `isRunning` belong on one queue, which they may block. Failures go to `Callbacks::log`. What a full
/// disk has refused is sent once there is room.
class Engine {
 public:
  Engine(Callbacks& callbacks, const std::string& clientIdentifier, platform::SerialQueue queue);
  Engine(const Engine&) = delete;

  /// Delivers the changes that the client has not seen, now and whenever the store changes.
  void schedule();
  /// Call this also before the process ends, for what a full disk has refused until now.
  void unschedule();
  bool isRunning() const { return isRunning_; }

  /// Gives each side the networks that only the other has. The cloud gets none that another user alone has joined, and
  /// one with a pre-shared key only if the user has that key, since several others may have joined it.
  void mergeKnownNetworksToCloud();
  void addNetworkToCloud(const RdNetworkProfile& profile);
  void removeNetworkFromCloud(const wavekit::SSID& ssid);

  /// Returns the records by the names of their networks, or none if there are none.
  std::optional<platform::Dictionary> copyCompleteKVS(StoreKind kind);

 private:
  /// A record for each name, or none to remove it.
  using Changes = std::map<std::string, std::optional<platform::Dictionary>>;

  /// Returns the number of the `FileError` with which `work` has failed, or 0.
  std::int32_t loggingFailure(const std::function<void()>& work);
  /// Returns false if the client has put a change off.
  bool receive();
  /// Notes in `seen` what the client has been told. Returns false if it has put the change off.
  bool deliver(const std::string& name, const Entry& entry, Entries& seen);
  void merge();
  void send(Changes changes);
  /// Returns false if the changes are to be written again.
  bool writeUnsent();

  Callbacks& callbacks_;
  const platform::Path seenFile_;
  const platform::SerialQueue queue_;
  Changes unsent_;  ///< The client's own changes that the store does not have yet.
  platform::SaveSchedule saving_{queue_, [this] { return writeUnsent(); }};
  platform::Files::Token storeWatch_;
  std::atomic<bool> isRunning_ = false;
};

}  // namespace skyshelf
