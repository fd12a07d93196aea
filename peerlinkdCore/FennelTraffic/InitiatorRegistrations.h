#pragma once

#include "PeerFabric/Driver/FennelPeerTraffic.h"
#include "PeerFabric/WiFiInterface/DriverHeld.h"
#include "peerlinkdCore/FennelTraffic/RegistrationTable.h"

namespace peerlink {

class FennelLink;
class FennelPeer;
struct LowLatencySession;

/// The traffic registrations of this device's clients. The driver has each of them, also while it is parked, so that
/// the link stays on and hears the peer when it returns. The peer of an active low-latency registration has a neighbour
/// entry on the companion interface while the link is on.
class InitiatorRegistrations {
 public:
  using Registration = hopkit::FennelTrafficRegistrationConfiguration;

  class Owner {
   public:
    /// Throws if a service in force conflicts with the registration.
    virtual void admit(const Registration& registration) = 0;
    /// Tells the same of a parked registration, for which no client waits.
    virtual bool isConflicting(const Registration& parked) = 0;
    virtual void assistedDiscoveryStarted() = 0;

   protected:
    ~Owner() = default;
  };

  InitiatorRegistrations(Owner& owner, FennelLink& link, LowLatencySession& session);

  const RegistrationTable& table() const { return table_; }

  /// These three throw `WiFiError`. A `clear` that throws has removed the entry all the same.
  void set(const Registration& registration);
  void update(const Registration& registration);
  void clear(const Registration& registration);

  /// Gives the number of registrations that were active.
  std::size_t park(const WiFiAddress& peer);
  /// Sets the parked registrations of a peer that has returned. Those that fail are tried again with its next frame.
  void peerHeard(FennelPeer& peer, bool isNew);
  /// The peer has parked our registrations, and asks us to announce them again.
  void peerRequestedRecovery(const WiFiAddress& peer);
  void peerLeftInfrastructure(const WiFiAddress& peer);
  /// Gives the companion interface the neighbour entries that it has lost.
  void restoreNeighbors() { neighbors_.restore(); }

 private:
  void activate(RegistrationTable::Entry entry);
  void recover(const RegistrationTable::Entry& parked);
  FennelPeerTraffic trafficOf(const Registration& registration) const;
  void withdraw(const Registration& registration);
  void withdrawParked(const Registration& registration);

  void postPresence(const Registration& registration);
  void postAbsence(const RegistrationKey& key);

  Owner& owner_;
  FennelLink& link_;
  LowLatencySession& session_;
  RegistrationTable table_;
  DriverHeld<WiFiAddress, hopkit::FennelTrafficRegistrationService> neighbors_;
};

}  // namespace peerlink
