#pragma once

#include "platform/drvbus/InfrastructureRecords.h"
#include "platform/drvbus/LinkRecords.h"
#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// The payload of `Event::associationDone`.
drvbus::morvane80211_join_status joinStatus(const MACAddress& bssid, bool isAdmitted);

/// Tells whether a station that one access point has admitted would be admitted by the other.
bool hasSameKeys(const Network& one, const Network& other);

/// The infrastructure side of the radio: the network that it has joined, its country and its channels. The networks
/// around it are those of the configuration. No packets pass to them; `TrafficModel` only counts what would.
class Station final : public Subject {
 public:
  struct Counts {
    std::uint32_t scans = 0;
    std::uint32_t associations = 0;
    std::uint32_t disassociations = 0;
  };

  /// The state of the link's 802.1X port. Only an authorized port passes more than EAP frames.
  enum class Port { awaits8021X, awaitsWPS, authorized };

  explicit Station(Chip& chip);

  /// Returns the networks of the configuration that are on a band of this radio.
  std::vector<Network> networksInRange() const;
  /// Returns the strongest access point of a network that fits or, if none does, the strongest of all. A BSSID of zeros
  /// stands for any.
  std::optional<Network> findAccessPoint(std::string_view ssid, const MACAddress& bssid,
                                         const std::function<bool(const Network&)>& fits) const;
  /// Returns no networks while the radio is off.
  std::vector<Network> scan();
  /// Joins at once, with the network's password or that of one of its accounts. Returns 0, `poweredOff`,
  /// `networkUnreachable` for a network that is not in range, or `accessDenied`.
  std::int32_t join(std::string_view ssid, std::string_view password);
  /// Posts the events of a join whose outcome the caller has decided, and takes the network. A station that was
  /// refused has no port.
  void finishJoin(const Network& network, std::optional<Port> port);
  /// `RadioProtocol` describes these two.
  std::int32_t authenticate(const radioport::EAPCredentials& credentials);
  radioport::Enrollment enroll(std::string_view pin);
  void leave() { endLink(Departure::voluntary); }
  /// Joins nothing again after a hold either.
  void leaveForGood() {
    leave();
    networkToRejoin_.reset();
  }
  /// A network that is left during a hold is joined again as soon as no client holds and the station has power.
  void holdOff(ClientID client, bool isHolding);
  bool isHeld() const { return !holders_.empty(); }
  /// Takes a network that the radio runs itself as the link.
  void startNetwork(const Network& network) { beginLink(network, Port::authorized); }

  /// Adds an access point or changes the one with that BSSID. A link to it follows a new channel and ends with a new
  /// password or security.
  void putNetwork(const Network& network);
  void removeNetwork(const MACAddress& bssid);

  const std::optional<Network>& network() const { return network_; }
  std::optional<radioport::JoinedNetwork> joinedNetwork() const;
  /// Returns the channel that NAN and Fennel must share with the link, or 0. They do not use the 6 GHz band.
  std::uint8_t channel() const { return network_ && !network_->is6GHz ? network_->channel : 0; }
  const std::array<std::uint8_t, 3>& countryCode() const { return countryCode_; }
  const Counts& counts() const { return counts_; }

  void conditionsChanged() override;
  void interfaceRemoved(Role role) override;
  void clientRemoved(ClientID client) override { holdOff(client, false); }
  void resetBegan() override { cureIf(&Fault::isCuredByReset); }

 private:
  enum class Departure { voluntary, involuntary };

  std::int32_t reassociate();
  std::int32_t rejoin(const Network& former);
  void rejoinIfDue();
  void cureIf(bool Fault::* isCured);
  void beginLink(const Network& network, Port port);
  void endLink(Departure departure);
  void announceLink(const drvbus::morvane80211_link_changed_event_data& change);
  void followChange(const Network& changed);
  bool isAuthorized() const { return network_ && port_ == Port::authorized; }
  bool hasLease() const { return isAuthorized() && network_->hasDHCP; }
  void updateAddresses();

  Chip& chip_;
  std::optional<Network> network_;
  Port port_ = Port::authorized;
  drvbus::morvane80211_link_changed_event_data lastLinkChange_{.isLinkDown = true};
  std::array<std::uint8_t, 3> countryCode_{};
  std::set<ClientID> holders_;
  std::optional<Network> networkToRejoin_;
  Counts counts_;
};

}  // namespace standins::radio
