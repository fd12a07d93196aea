#include "standins/radio/Station/Station.h"

#include "platform/base/Enumeration.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Configuration/Securities.h"
#include "standins/radio/Station/Announcements.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr std::uint32_t unspecifiedFailure = 1;  // This is an 802.11 status code.

struct PHYModes {
  static constexpr std::uint32_t ax = 0x100;
  std::uint32_t version, supported, active;
};

morvane80211_channels_info channelsInfo(ByteView countryCode) {
  morvane80211_channels_info info{.version = 1};
  copyPrefix(mutableBytesOf(info.countryCode), countryCode);
  for (const auto channel : supportedChannels) {
    const auto row = info.numChanSpecs++;
    const bool isWide = !is2_4GHz(channel) && channel != std::end(supportedChannels)[-1];
    info.chanSpec[row] = info.chanNum[row] = channel;
    info.radarDFS[row] = info.passive[row] = isDFS(channel);
    info.support40MHz[row] = info.support80MHz[row] = isWide;
  }
  return info;
}

morvane80211_link_quality linkQualityOf(const Network& network) {
  return {.hasRSSI = true,
          .rssi = network.signalStrength,
          .hasNoise = true,
          .noise = noiseFloor,
          .txRate = network.rate,
          .rxRate = network.rate};
}

bool acceptsPassword(const Network& network, std::string_view password) {
  using enum SecurityKind::Credential;
  const auto credential = kindOf(network.effectiveSecurity()).credential;
  if (credential == account)
    return !password.empty() && std::ranges::count(network.accounts, password, &Account::password) != 0;
  return credential == none || network.password == password;
}

bool isProofOf(const radioport::EAPCredentials& credentials, const Account& account) {
  if (!account.identity.empty()) return asText(credentials.identity.bytes()) == account.identity;
  return credentials.userName == account.userName && asText(credentials.password.bytes()) == account.password;
}

}  // namespace

bool hasSameKeys(const Network& one, const Network& other) {
  return one.effectiveSecurity() == other.effectiveSecurity() && one.password == other.password;
}

morvane80211_join_status joinStatus(const MACAddress& bssid, bool isAdmitted) {
  const auto outcome = isAdmitted ? 0 : unspecifiedFailure;
  return {.joinAddr = bssid, .retVal = outcome, .ieeeStatus = outcome};
}

Station::Station(Chip& chip) : chip_{chip} {
  copyPrefix(std::span{countryCode_}.first(2), asBytes(chip.configuration.countryCode));

  auto& requests = chip.requests;
  requests.onGet(Request::phyMode, {}, [this] { return PHYModes{1, PHYModes::ax, network_ ? PHYModes::ax : 0}; });
  for (const auto number : {Request::reassociate, Request::reassociateWithLogs}) {
    requests.on(number, Direction::set, Role::infrastructure, [this](Call&) { return reassociate(); });
  }
  requests.onGet(Request::linkChangedEventData, Role::infrastructure, [this] { return lastLinkChange_; });
  requests.onGet(Request::channelsInfo, {}, [this] { return channelsInfo(countryCode_); });
  requests.onGet(Request::countryCode, {}, [this] { return countryCode_; });
  requests.onSet<morvane80211_country_code_data>(Request::countryCode, {}, [this](const auto& record) {
    if (std::exchange(countryCode_, record.cc) != record.cc) chip_.postOnAllInterfaces(Event::countryCodeChanged);
    return 0;
  });
}

std::vector<Network> Station::networksInRange() const {
  auto networks = chip_.configuration.networks;
  if (!chip_.has(Capability::band6GHz)) std::erase_if(networks, std::mem_fn(&Network::is6GHz));
  return networks;
}

std::optional<Network> Station::findAccessPoint(std::string_view ssid, const MACAddress& bssid,
                                                const std::function<bool(const Network&)>& fits) const {
  auto candidates = networksInRange();
  std::erase_if(candidates, [&](const Network& network) {
    return network.ssid != ssid || (bssid != MACAddress{} && network.bssid != bssid);
  });
  const auto best = std::ranges::max_element(
      candidates, {}, [&](const Network& network) { return std::pair{fits(network), network.signalStrength}; });
  return best != candidates.end() ? std::optional{*best} : std::nullopt;
}

// NAN shares the radio with the station, so its interface is told of each step.

std::vector<Network> Station::scan() {
  if (!chip_.isPowered() || !chip_.hasInterface(Role::infrastructure)) return {};
  ++counts_.scans;
  morvane80211_nan_infra_scan_start_event_data start{};
  start.num_of_24G_channels = std::ranges::count_if(supportedChannels, is2_4GHz);
  start.num_of_5G_channels = copyPrefix(start.channel_list, supportedChannels) - start.num_of_24G_channels;
  chip_.post(Role::nan, Event::infraScanStarted, bytesOf(start));
  chip_.post(Role::nan, Event::infraScanCompleted, bytesOf(morvane80211_nan_infra_scan_complete_event_data{}));
  return networksInRange();
}

std::int32_t Station::join(std::string_view ssid, std::string_view password) {
  if (!chip_.isPowered() || !chip_.hasInterface(Role::infrastructure)) return errors::poweredOff;
  const auto isAdmittedBy = [&](const Network& network) {
    return !network.deniesAssociation && acceptsPassword(network, password);
  };
  const auto found = findAccessPoint(ssid, {}, isAdmittedBy);
  if (!found) return errors::networkUnreachable;

  const bool isAdmitted = isAdmittedBy(*found);
  finishJoin(*found, isAdmitted ? std::optional{Port::authorized} : std::nullopt);
  return isAdmitted ? 0 : errors::accessDenied;
}

void Station::finishJoin(const Network& network, std::optional<Port> port) {
  chip_.post(Role::nan, Event::infraAssociationStarted, bytesOf(channelOf(network)));
  chip_.post(Role::nan, Event::associationDone, bytesOf(joinStatus(network.bssid, port.has_value())));
  if (!port) return;

  ++counts_.associations;
  beginLink(network, *port);
  chip_.post(Role::nan, Event::associationReady, bytesOf(morvane80211_assoc_ready{}));
}

std::int32_t Station::authenticate(const radioport::EAPCredentials& credentials) {
  if (!network_) return errors::notConnected;
  if (port_ == Port::awaitsWPS ||
      std::ranges::none_of(network_->accounts, std::bind_front(isProofOf, std::cref(credentials)))) {
    return errors::accessDenied;
  }
  port_ = Port::authorized;
  updateAddresses();
  chip_.post(Role::infrastructure, Event::interfaceStateChanged);
  return 0;
}

radioport::Enrollment Station::enroll(std::string_view pin) {
  if (!network_ || port_ != Port::awaitsWPS) return {errors::notConnected};
  auto network = *network_;
  if (network.wps == WPSMode::pin && network.wpsPIN.empty()) return {errors::busy};
  if (network.wps == WPSMode::off || pin != (network.wps == WPSMode::pin ? network.wpsPIN : ""))
    return {errors::accessDenied};

  leave();
  network.wps = WPSMode::off;
  network.wpsPIN.clear();
  putNetwork(network);
  return {0, crypto::SecretBytes{asBytes(network.password)}};
}

std::int32_t Station::reassociate() {
  if (!isAuthorized()) return errors::notConnected;
  cureIf(&Fault::isCuredByReassociation);
  return rejoin(Network{*network_});
}

/// The station still has the keys of `former`, so it needs neither the password nor 802.1X again.
std::int32_t Station::rejoin(const Network& former) {
  const auto hasKeys = std::bind_front(hasSameKeys, std::cref(former));
  auto found = findAccessPoint(former.ssid, former.bssid, hasKeys);
  if (!found) found = findAccessPoint(former.ssid, {}, hasKeys);
  if (!found) return errors::networkUnreachable;

  const bool isAdmitted = !found->deniesAssociation && hasSameKeys(*found, former);
  finishJoin(*found, isAdmitted ? std::optional{Port::authorized} : std::nullopt);
  return isAdmitted ? 0 : errors::accessDenied;
}

void Station::cureIf(bool Fault::* isCured) {
  if (!network_ || !(network_->fault.*isCured)) return;
  auto cured = *network_;
  cured.fault = {};
  putNetwork(cured);
}

void Station::holdOff(ClientID client, bool isHolding) {
  const bool wasHeld = isHeld();
  if (isHolding) {
    holders_.insert(client);
  } else {
    holders_.erase(client);
    rejoinIfDue();
  }
  if (isHeld() != wasHeld) chip_.post(Role::infrastructure, Event::interfaceStateChanged);
}

void Station::rejoinIfDue() {
  if (!networkToRejoin_ || isHeld() || !chip_.isPowered() || !chip_.hasInterface(Role::infrastructure)) return;
  const auto former = *std::exchange(networkToRejoin_, std::nullopt);
  if (!network_) rejoin(former);
}

void Station::beginLink(const Network& network, Port port) {
  network_ = network;
  port_ = port;
  announceLink({});
}

void Station::endLink(Departure departure) {
  if (!network_) return;
  ++counts_.disassociations;
  if (isHeld() && isAuthorized()) networkToRejoin_ = network_;
  network_.reset();
  announceLink({.isLinkDown = true, .isInvoluntary = departure == Departure::involuntary});
}

void Station::announceLink(const morvane80211_link_changed_event_data& change) {
  lastLinkChange_ = change;
  updateAddresses();
  chip_.announceLinkChange();
  chip_.post(Role::infrastructure, Event::linkChanged, bytesOf(change));
  chip_.post(Role::infrastructure, Event::ssidChanged);
  chip_.post(Role::infrastructure, Event::bssidChanged);
  chip_.post(Role::nan, Event::channelChanged, bytesOf(network_ ? channelOf(*network_) : morvane80211_channel{}));
}

void Station::updateAddresses() {
  namespace lease = radioport::lease;
  if (hasLease()) {
    chip_.assignAddresses(Role::infrastructure, lease::ipv4Address, {lease::ipv6Address});
  } else {
    chip_.assignAddresses(Role::infrastructure, std::nullopt, {});
  }
}

std::optional<radioport::JoinedNetwork> Station::joinedNetwork() const {
  if (!network_) return std::nullopt;
  radioport::JoinedNetwork joined{.ssid = copyOf(asBytes(network_->ssid)),
                                  .security = network_->effectiveSecurity(),
                                  .isHidden = network_->isClosed,
                                  .hasOnly11bRates = network_->hasOnly11bRates,
                                  .isCaptive = network_->isCaptive,
                                  .isAuthenticated = isAuthorized()};
  if (isAuthorized()) joined.dhcpMessage = network_->dhcpMessage;
  if (!hasLease()) return joined;

  constexpr std::uint8_t totalLoss = 100;
  const auto& fault = network_->fault;
  joined.hasAddresses = true;
  joined.dnsServers = network_->dnsServers;
  joined.packetLoss.fill(fault.isGatewayDead ? totalLoss : fault.loss);
  for (const auto category : fault.stalled) joined.packetLoss[rawValue(category)] = totalLoss;
  joined.dnsAnswers = !fault.isDNSDead && !joined.dnsServers.empty() &&
                      joined.packetLoss[rawValue(AccessCategory::bestEffort)] < totalLoss;
  return joined;
}

void Station::putNetwork(const Network& network) {
  auto& networks = chip_.configuration.networks;
  const auto known = std::ranges::find(networks, network.bssid, &Network::bssid);
  (known != networks.end() ? *known : networks.emplace_back()) = network;

  if (network_ && network_->bssid == network.bssid) followChange(network);
}

void Station::followChange(const Network& changed) {
  if (!hasSameKeys(*network_, changed)) return endLink(Departure::involuntary);
  if (network_->channel != changed.channel || network_->is6GHz != changed.is6GHz) return beginLink(changed, port_);

  const auto joinedBefore = joinedNetwork();
  const auto before = *std::exchange(network_, changed);
  if (before.hasDHCP != changed.hasDHCP) updateAddresses();
  chip_.announceLinkChange();
  if (before.signalStrength != changed.signalStrength || before.rate != changed.rate) {
    chip_.post(Role::infrastructure, Event::linkQualityChanged, bytesOf(linkQualityOf(changed)));
  }
  if (joinedNetwork() != joinedBefore) chip_.post(Role::infrastructure, Event::interfaceStateChanged);
}

void Station::removeNetwork(const MACAddress& bssid) {
  std::erase_if(chip_.configuration.networks, [&](const Network& network) { return network.bssid == bssid; });
  if (network_ && network_->bssid == bssid) endLink(Departure::involuntary);
}

void Station::conditionsChanged() {
  if (!chip_.isPowered()) leave();
  rejoinIfDue();
}

void Station::interfaceRemoved(Role role) {
  if (role == Role::infrastructure) leave();
}

}  // namespace standins::radio
