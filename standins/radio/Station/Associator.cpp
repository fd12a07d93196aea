#include "standins/radio/Station/Associator.h"

#include "platform/crypto/KeyDerivation.h"
#include "standins/radio/Base/Channels.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr auto joinDuration = 90ms;

std::string_view ssidOf(const auto& record) { return asText(record.ssid).substr(0, record.ssid_len); }

std::optional<Network> findNetwork(const std::vector<Network>& networks, const morvane80211_assoc_data& record) {
  const auto found = std::ranges::find_if(networks, [&](const Network& network) {
    return network.ssid == ssidOf(record) && (record.bssid == MACAddress{} || record.bssid == network.bssid);
  });
  return found != networks.end() ? std::optional{*found} : std::nullopt;
}

/// Returns the access point's verdict on the station's key management and key.
AssociationResult admission(const Network& network, const morvane80211_assoc_data& record) {
  using enum AssociationResult;
  const bool isOpen = network.password.empty();
  if (record.auth_upper != (isOpen ? upperAuthentication::none : upperAuthentication::wpa2PSK)) return invalidAKMP;
  if (isOpen) return success;
  if (record.key.key_len == 0) return invalidPMK;

  constexpr int iterations = 4096;
  const auto expected = crypto::pbkdf2(crypto::HashFunction::sha1, asBytes(network.password), asBytes(network.ssid),
                                       iterations, record.second_key.size());
  const auto offered = record.key.key_cipher == KeyCipher::passphrase ? ByteView{record.second_key}
                                                                      : ByteView{record.key.key}.first(expected.size());
  // With the wrong key the handshake is never answered.
  return crypto::constantTimeEqual(offered, expected.bytes()) ? success : supplicantTimeout;
}

}  // namespace

Associator::Associator(Chip& chip, Station& station) : chip_{chip}, station_{station} {
  auto& requests = chip.requests;
  requests.onSet<morvane80211_assoc_data>(Request::associate, Role::infrastructure,
                                          [this](const auto& record) { return associate(record); });
  requests.on(Request::associateResult, Direction::get, Role::infrastructure, [this](Call& call) {
    call.value = rawValue(result_);
    return 0;
  });
  requests.on(Request::disassociate, Direction::set, Role::infrastructure, [this](Call&) {
    end_ = {};
    station_.leave();
    return 0;
  });
  for (const auto number : {Request::ibssMode, Request::hostAPMode}) {
    requests.on(number, Direction::set, Role::infrastructure, [this](Call& call) { return changeOwnNetwork(call); });
  }
}

std::int32_t Associator::associate(const morvane80211_assoc_data& record) {
  if (!chip_.isPowered()) return errors::poweredOff;
  const auto network = findNetwork(chip_.configuration.networks, record);
  const auto result = network ? admission(*network, record) : AssociationResult::timeout;

  station_.leave();
  result_ = AssociationResult::pending;
  end_ = chip_.after(joinDuration, [this, network, result] { finish(network, result); });
  return 0;
}

void Associator::finish(const std::optional<Network>& network, AssociationResult result) {
  const bool isHeard = network && chip_.isPowered() &&
                       std::ranges::count(chip_.configuration.networks, network->bssid, &Network::bssid) > 0;
  result_ = isHeard ? result : AssociationResult::timeout;
  const bool isAdmitted = result_ == AssociationResult::success;
  if (isHeard) station_.finishJoin(*network, isAdmitted);
  chip_.post(Role::infrastructure, Event::associationDone,
             bytesOf(joinStatus(isHeard ? network->bssid : MACAddress{}, isAdmitted)));
}

/// A network that the radio starts becomes its link, with its own address as the BSSID. No station ever joins it.
std::int32_t Associator::changeOwnNetwork(const Call& call) {
  const auto address = chip_.address(Role::infrastructure);
  if (call.value == morvane80211_apmode_data::stop) {
    if (station_.network() && station_.network()->bssid == address) station_.leave();
    return 0;
  }

  const auto record = loadPrefix<morvane80211_apmode_data>(call.input);
  if (!record || std::ranges::count(supportedChannels, record->channel.channel) == 0) return errors::invalidArgument;
  if (!chip_.isPowered()) return errors::poweredOff;
  end_ = {};
  station_.setNetwork(
      Network{std::string{ssidOf(*record)}, address, static_cast<std::uint8_t>(record->channel.channel)});
  return 0;
}

void Associator::interfaceRemoved(Role role) {
  if (role == Role::infrastructure) end_ = {};
}

}  // namespace standins::radio
