#pragma once

#include <map>

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"

namespace peerlink {

/// What identifies a traffic registration: its options and channels may change while it lasts.
struct RegistrationKey {
  WiFiAddress peer;
  hopkit::FennelTrafficRegistrationService service;

  static RegistrationKey of(const hopkit::FennelTrafficRegistrationConfiguration& configuration) {
    return {WiFiAddress::fromMacAddress(configuration.peerAddress), configuration.uniqueIdentifier};
  }

  /// The low-latency services are Vidcast, Tandem and RemoteCamera.
  bool isLowLatency() const;

  auto operator<=>(const RegistrationKey&) const = default;
};

/// The traffic registrations of one side: those that this device has started (as initiator), or those that peers have
/// started with it (as responder). A registration is *active* until its peer is lost, and then *parked* until it is
/// recovered or ends.
class RegistrationTable {
 public:
  struct Entry {
    hopkit::FennelTrafficRegistrationConfiguration configuration;
    TimePoint startedTime = platform::now();
    std::optional<TimePoint> agedOutTime;  ///< It is set while the registration is parked.
    bool disconnectNotificationShown = false;

    RegistrationKey key() const { return RegistrationKey::of(configuration); }
    bool isParked() const { return agedOutTime.has_value(); }
    TimeInterval timeParked() const { return platform::now() - agedOutTime.value(); }
    /// Sends analytics the event of the registration's end.
    void reportStop(bool isInitiator) const;
  };

  const std::map<RegistrationKey, Entry>& entries() const { return entries_; }
  const Entry* find(const RegistrationKey& key) const;
  bool hasActive() const;
  /// Both give copies, so that the caller may change the table while it walks them.
  std::vector<Entry> parked() const;
  std::vector<Entry> withPeer(const WiFiAddress& peer) const;

  /// Replaces an entry with the same key.
  void put(Entry entry);
  std::optional<Entry> take(const RegistrationKey& key);
  /// Parks the active registrations of a peer and gives their keys.
  std::vector<RegistrationKey> park(const WiFiAddress& peer);

  /// The number grows with each change.
  std::uint64_t revision() const { return revision_; }

 private:
  std::map<RegistrationKey, Entry> entries_;
  std::uint64_t revision_ = 0;
};

}  // namespace peerlink
