#pragma once

#include "peerlinkdCore/FennelTraffic/InitiatorRegistrations.h"
#include "peerlinkdCore/FennelTraffic/LowLatencySession.h"
#include "peerlinkdCore/FennelTraffic/ResponderRegistrations.h"

namespace peerlink {

namespace FennelActionFrame {
enum class UnicastMasterIndicationOptions : std::uint32_t;
}

/// All traffic that is expected on the Fennel link: the reservations and registrations of this device's clients, and
/// the registrations of its peers. It admits only services that go together.
class TrafficRegistrations final : private InitiatorRegistrations::Owner {
 public:
  using Registration = hopkit::FennelTrafficRegistrationConfiguration;

  class Owner {
   public:
    /// This is called once at the end of an operation, so that watchers hear only its outcome.
    virtual void registrationsChanged() = 0;
    virtual void assistedDiscoveryStarted() = 0;

   protected:
    ~Owner() = default;
  };

  /// Why a service would be refused at present.
  struct Refusal {
    platform::ErrorObject error;
    std::optional<TimePoint> endsAt;  ///< It is set if the mere passing of time will end this conflict.
  };

  TrafficRegistrations(Owner& owner, FennelLink& link);
  TrafficRegistrations(const TrafficRegistrations&) = delete;

  /// A conflict is thrown as an `ExplainedError`, and a refusal of the driver as it comes.
  void reserve(const Registration& reservation);
  void unreserve(const Registration& reservation);
  void set(const Registration& registration);
  void update(const Registration& registration);
  void clear(const Registration& registration);
  std::int32_t queryVidcastConnectivity(const WiFiAddress& peer);
  /// Gives none if the service is available. Parked registrations that have lost their place to it are ended.
  std::optional<Refusal> availabilityConflict(const hopkit::FennelTrafficRegistrationService& service);

  /// `indication` is the option that the peer's frame carried.
  void peerHeard(FennelPeer& peer, bool isNew,
                 std::optional<FennelActionFrame::UnicastMasterIndicationOptions> indication);
  void peerLost(const WiFiAddress& peer);
  void linkEnabled() { initiator_.restoreNeighbors(); }
  void linkDisabled() { responder_.linkDisabled(); }
  void frameIgnored() { responder_.frameIgnored(); }

  /// Tells whether this machine must keep its address. A parked registration of a peer needs it too, because the peer
  /// looks for the machine under that address when it returns.
  bool needAddress() const { return initiator_.table().hasActive() || responder_.hasSessions(); }
  bool hasTrafficWith(const WiFiAddress& peer) const;
  std::vector<WiFiAddress> assistedDiscoveryPeers() const;
  /// Counts the reservations and the registrations of both sides, parked ones included.
  std::size_t size() const;
  const LowLatencySession& lowLatencySession() const { return session_; }

 private:
  /// A registration and its recovery name a peer. The refusal of a client's request is logged, and that of a
  /// registration also goes to analytics.
  enum class Request { registration, recovery, reservation, availability };

  void admit(const Registration& registration) override;
  bool isConflicting(const Registration& parked) override { return refusal(parked, Request::recovery).has_value(); }
  void assistedDiscoveryStarted() override { owner_.assistedDiscoveryStarted(); }

  std::optional<Refusal> refusal(const Registration& configuration, Request request);
  void giveUp(const RegistrationKey& parked);
  void handleIndication(FennelActionFrame::UnicastMasterIndicationOptions option, const FennelPeer& peer);
  void change(std::invocable auto edit);

  Owner& owner_;
  FennelLink& link_;
  LowLatencySession session_;
  std::vector<RegistrationKey> reservations_;  // They are in the order in which they were made, and may repeat.
  InitiatorRegistrations initiator_;
  ResponderRegistrations responder_;
};

}  // namespace peerlink
