#pragma once

#include <set>

#include "peerlinkdCore/FennelTraffic/RegistrationTable.h"
#include "peerlinkdCore/FennelTraffic/RetroMode.h"

namespace peerlink {

/// The traffic registrations that peers have started with this device. A peer announces the start and the stop in a
/// unicast master indication (UMI); the driver is not told of them. Anybody in range can send a start, so a full table
/// ends its longest-parked registration, and ignores the start if none is parked.
class ResponderRegistrations {
 public:
  static constexpr std::size_t mostRegistrations = 256;

  /// `timedOut` is called when a registration has ended without a call to this object.
  ResponderRegistrations(FennelLink& link, LowLatencySession& session, std::function<void()> timedOut);

  const RegistrationTable& table() const { return table_; }
  /// Tells whether a peer has a registration that is active, or has not been parked for too long yet.
  bool hasSessions() const;

  void start(const hopkit::FennelTrafficRegistrationConfiguration& configuration, const FennelPeer& peer);
  void stop(const RegistrationKey& key);
  /// Ends the registration, if there is one, and logs why. The key is a copy, because it may be the entry's own.
  void clear(RegistrationKey key, std::string_view reason);

  /// Gives the number of registrations that were active.
  std::size_t park(const WiFiAddress& peer);
  /// Asks a peer that has returned to announce its parked registrations again, until it does. Ends those of others that
  /// have been parked for too long.
  void peerHeard(FennelPeer& peer);
  void linkDisabled() { retroMode_.linkDisabled(); }
  /// The frame may have carried a start, which the peer will not repeat because the driver has acknowledged it.
  void frameIgnored() { mayLackSomeUntil_ = platform::now() + timeToAskAll; }

 private:
  static constexpr TimeInterval timeToAskAll = 25s;  // This is enough for three requests.

  bool makeRoom();
  void clearParkedOnesOfService(const RegistrationKey& successor);
  void expireParked(const WiFiAddress& spared);
  void requestRecovery(FennelPeer& peer);
  void end(const RegistrationKey& key);

  FennelLink& link_;
  LowLatencySession& session_;
  RegistrationTable table_;
  RetroMode retroMode_;
  TimePoint expiryLastChecked_;
  // Peers may have started registrations with an earlier daemon that was killed, so at first every peer is asked.
  TimePoint mayLackSomeUntil_ = platform::now() + timeToAskAll;
  // A peer whose registration has expired may have heard this device all the time, and then repeats its start only when
  // asked. Made-up addresses can fill the set, which then begins anew.
  std::set<WiFiAddress> peersOfExpired_;
};

}  // namespace peerlink
