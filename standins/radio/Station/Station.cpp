#include "standins/radio/Station/Station.h"

#include "platform/base/Enumeration.h"
#include "standins/radio/Base/Channels.h"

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

}  // namespace

morvane80211_join_status joinStatus(const MACAddress& bssid, bool isAdmitted) {
  const auto outcome = isAdmitted ? 0 : unspecifiedFailure;
  return {.joinAddr = bssid, .retVal = outcome, .ieeeStatus = outcome};
}

Station::Station(Chip& chip) : chip_{chip} {
  copyPrefix(std::span{countryCode_}.first(2), asBytes(chip.configuration.countryCode));

  answerAboutNetwork(Request::ssid,
                     [](const Network& joined) { return copyOf(asBytes(joined.ssid.substr(0, longestSSID))); });
  answerAboutNetwork(Request::bssid, [](const Network& joined) { return copyOf(joined.bssid); });
  answerAboutNetwork(Request::channel, [](const Network& joined) {
    return copyOf(bytesOf(morvane80211_channel_data{1, channelRecord(joined.channel)}));
  });

  auto& requests = chip.requests;
  requests.onGet(Request::phyMode, {}, [this] { return PHYModes{1, PHYModes::ax, network_ ? PHYModes::ax : 0}; });
  for (const auto number : {Request::reassociate, Request::reassociateWithLogs}) {
    requests.on(number, Direction::set, Role::infrastructure, [this](Call&) { return reassociate(); });
  }
  requests.onGet(Request::channelsInfo, {}, [this] { return channelsInfo(countryCode_); });
  requests.onGet(Request::countryCode, {}, [this] { return countryCode_; });
  requests.onSet<morvane80211_country_code_data>(Request::countryCode, {}, [this](const auto& record) {
    if (std::exchange(countryCode_, record.cc) != record.cc) chip_.postOnAllInterfaces(Event::countryCodeChanged);
    return 0;
  });
}

void Station::answerAboutNetwork(Request number, ByteString (*read)(const Network&)) {
  chip_.requests.on(number, Direction::get, Role::infrastructure, [this, read](Call& call) {
    return network_ ? call.answer(read(*network_)) : errors::notConnected;
  });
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
  return chip_.configuration.networks;
}

std::int32_t Station::join(std::string_view ssid, std::string_view password) {
  if (!chip_.isPowered() || !chip_.hasInterface(Role::infrastructure)) return errors::poweredOff;
  const auto found = std::ranges::find(chip_.configuration.networks, ssid, &Network::ssid);
  if (found == chip_.configuration.networks.end()) return errors::networkUnreachable;

  const bool isAdmitted = found->password.empty() || found->password == password;
  finishJoin(*found, isAdmitted);
  return isAdmitted ? 0 : errors::accessDenied;
}

void Station::finishJoin(const Network& network, bool isAdmitted) {
  chip_.post(Role::nan, Event::infraAssociationStarted, bytesOf(channelRecord(network.channel)));
  chip_.post(Role::nan, Event::associationDone, bytesOf(joinStatus(network.bssid, isAdmitted)));
  if (!isAdmitted) return;

  ++counts_.associations;
  setNetwork(network);
  chip_.post(Role::nan, Event::associationReady, bytesOf(morvane80211_assoc_ready{}));
}

std::int32_t Station::reassociate() {
  if (!network_) return errors::notConnected;
  cureIf(&Fault::isCuredByReassociation);
  const auto joined = *network_;
  return join(joined.ssid, joined.password);
}

void Station::cureIf(bool Fault::*isCured) {
  if (!network_ || !(network_->fault.*isCured)) return;
  auto cured = *network_;
  cured.fault = {};
  putNetwork(cured);
}

void Station::leave() {
  if (!network_) return;
  ++counts_.disassociations;
  if (!holders_.empty()) networkToRejoin_ = network_;
  setNetwork(std::nullopt);
}

void Station::holdOff(ClientID client, bool isHeld) {
  if (isHeld) {
    holders_.insert(client);
  } else {
    holders_.erase(client);
    rejoinIfDue();
  }
}

void Station::rejoinIfDue() {
  if (!networkToRejoin_ || !holders_.empty() || !chip_.isPowered() || !chip_.hasInterface(Role::infrastructure)) return;
  const auto former = *std::exchange(networkToRejoin_, std::nullopt);
  if (!network_) join(former.ssid, former.password);
}

void Station::setNetwork(std::optional<Network> network) {
  network_ = std::move(network);
  updateAddresses();
  chip_.announceLinkChange();
  chip_.post(Role::infrastructure, Event::ssidChanged);
  chip_.post(Role::infrastructure, Event::bssidChanged);
  chip_.post(Role::nan, Event::channelChanged, bytesOf(channelRecord(channel())));
}

void Station::updateAddresses() {
  namespace lease = radioport::lease;
  chip_.changeStack([&](net::Stack& stack) {
    const auto name = interfaceName(Role::infrastructure);
    if (hasLease()) {
      stack.assignAddresses(name, lease::ipv4Address, {lease::ipv6Address});
    } else {
      stack.assignAddresses(name, std::nullopt, {});
    }
    return 0;
  });
}

std::optional<radioport::JoinedNetwork> Station::joinedNetwork() const {
  if (!network_) return std::nullopt;
  radioport::JoinedNetwork joined{.ssid = copyOf(asBytes(network_->ssid)), .isCaptive = network_->isCaptive};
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

  if (!network_ || network_->bssid != network.bssid) return;
  if (network_->password != network.password) return leave();
  if (network_->channel != network.channel) return setNetwork(network);
  network_ = network;
  chip_.announceLinkChange();
}

void Station::removeNetwork(const MACAddress& bssid) {
  std::erase_if(chip_.configuration.networks, [&](const Network& network) { return network.bssid == bssid; });
  if (network_ && network_->bssid == bssid) leave();
}

void Station::conditionsChanged() {
  if (!chip_.isPowered()) leave();
  rejoinIfDue();
}

void Station::interfaceRemoved(Role role) {
  if (role == Role::infrastructure) leave();
}

}  // namespace standins::radio
