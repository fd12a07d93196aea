#pragma once

#include "platform/drvbus/InfrastructureRecords.h"
#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// The payload of `Event::associationDone`.
drvbus::morvane80211_join_status joinStatus(const MACAddress& bssid, bool isAdmitted);

/// The infrastructure side of the radio: the network that it has joined, its country and its channels. The networks
/// around it are those of the configuration. No packets pass to them; `TrafficModel` only counts what would.
class Station final : public Subject {
 public:
  struct Counts {
    std::uint32_t scans = 0;
    std::uint32_t associations = 0;
    std::uint32_t disassociations = 0;
  };

  explicit Station(Chip& chip);

  /// Returns no networks while the radio is off.
  std::vector<Network> scan();
  /// Returns 0, `poweredOff`, `networkUnreachable` for a network that is not in range, or `accessDenied`.
  std::int32_t join(std::string_view ssid, std::string_view password);
  /// Posts the events of a join whose outcome the caller has decided, and takes the network if it was admitted.
  void finishJoin(const Network& network, bool isAdmitted);
  void leave();
  /// A network that is left during a hold is joined again as soon as no client holds and the station has power.
  void holdOff(ClientID client, bool isHeld);
  /// Changes the joined network and tells the host.
  void setNetwork(std::optional<Network> network);

  /// Adds an access point or changes the one with that BSSID. A link to it follows a new channel and ends with a new
  /// password.
  void putNetwork(const Network& network);
  void removeNetwork(const MACAddress& bssid);

  const std::optional<Network>& network() const { return network_; }
  std::optional<radioport::JoinedNetwork> joinedNetwork() const;
  std::uint8_t channel() const { return network_ ? network_->channel : 0; }
  const std::array<std::uint8_t, 3>& countryCode() const { return countryCode_; }
  const Counts& counts() const { return counts_; }

  void conditionsChanged() override;
  void interfaceRemoved(Role role) override;
  void clientRemoved(ClientID client) override { holdOff(client, false); }
  void resetBegan() override { cureIf(&Fault::isCuredByReset); }

 private:
  void answerAboutNetwork(drvbus::Request number, ByteString (*read)(const Network&));
  std::int32_t reassociate();
  void rejoinIfDue();
  void cureIf(bool Fault::*isCured);
  /// A network that the radio has started itself has no router that could assign addresses.
  bool hasLease() const { return network_ && network_->bssid != chip_.address(Role::infrastructure); }
  void updateAddresses();

  Chip& chip_;
  std::optional<Network> network_;
  std::array<std::uint8_t, 3> countryCode_{};
  std::set<ClientID> holders_;
  std::optional<Network> networkToRejoin_;
  Counts counts_;
};

}  // namespace standins::radio
