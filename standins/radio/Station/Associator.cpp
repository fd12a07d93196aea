/*
 * Joins the radio to a configured network, or starts one of its own, at the driver's requests.
 * `associate` picks an access point, works out its verdict and schedules the end of the join, at
 * which `finish` or `abandon` reports the outcome as an event. `end_` is set while a join is
 * pending, and `result_` keeps the latest outcome for those who ask. Disassociation, loss of
 * power, removal of the interface and a network of the radio's own cut a pending join short.
 */
#include "standins/radio/Station/Associator.h"

#include "platform/crypto/KeyDerivation.h"
#include "standins/radio/Base/Channels.h"
#include "standins/radio/Configuration/Securities.h"

namespace standins::radio {

using namespace drvbus;

namespace {

/// The radio looks this long for a network that does not answer.
constexpr TimeInterval searchTime = 90ms;

// A length beyond the field is harmless, since `substr` stops at the end of the text. The result
// is a view into the record and must not outlive it.
std::string_view ssidOf(const auto& record) { return asText(record.ssid).substr(0, record.ssid_len); }

/// Tells whether the access point offers the key management that the station has chosen.
bool offers(const SecurityKind& kind, const morvane80211_assoc_data& record) {
  const auto listsInRSN = [&](AKM suite) { return std::ranges::count(kind.rsnSuites, suite) != 0; };
  switch (record.auth_upper) {
    case upperAuthentication::none:
      // Of the joins without an upper authentication, only OWE comes with an element.
      return record.element_len != 0 ? listsInRSN(AKM::owe) : !kind.hasRSN() && kind.wpaSuite == AKM::none;
    case upperAuthentication::wpa:
      return kind.wpaSuite == AKM::ieee8021X;
    case upperAuthentication::wpaPSK:
      return kind.wpaSuite == AKM::psk;
    case upperAuthentication::wpa2:
      return listsInRSN(AKM::ieee8021X);
    case upperAuthentication::wpa2PSK:
      return listsInRSN(AKM::psk);
    case upperAuthentication::sha256_8021X:
      return listsInRSN(AKM::sha256_8021X);
    case upperAuthentication::sae:
      return listsInRSN(AKM::sae);
    default:
      return false;
  }
}

bool hasWEPKey(const morvane80211_assoc_data& record) {
  return record.key.key_cipher == KeyCipher::wep40 || record.key.key_cipher == KeyCipher::wep104;
}

/// Tells whether the access point has the security that the station asks for.
bool fits(const Network& network, const morvane80211_assoc_data& record) {
  if (record.auth_upper == upperAuthentication::wps) return network.wps != WPSMode::off;
  const auto& kind = kindOf(network.effectiveSecurity());
  // An open network and one with WEP both offer no key management, so only the key tells them
  // apart: the station must bring a WEP key exactly if the network has one.
  return offers(kind, record) && (kind.credential == SecurityKind::Credential::wepKey) == hasWEPKey(record);
}

ByteView keyOf(const morvane80211_assoc_data& record) {
  // The length comes from the request, so it is limited to the size of the key field.
  return ByteView{record.key.key}.first(std::min<std::size_t>(record.key.key_len, record.key.key.size()));
}

AssociationResult checkPassphrase(const Network& network, const morvane80211_assoc_data& record) {
  using enum AssociationResult;
  if (record.key.key_len == 0) return invalidPMK;
  if (record.auth_upper == upperAuthentication::sae) {
    // SAE works with the password itself, so no key is derived for the comparison.
    return crypto::constantTimeEqual(keyOf(record), asBytes(network.password)) ? success : unspecifiedFailure;
  }

  constexpr int iterations = 4096;
  // The SSID is the salt, so the same password gives another key in a network of another name.
  const auto expected = crypto::pbkdf2(crypto::HashFunction::sha1, asBytes(network.password), asBytes(network.ssid),
                                       iterations, record.second_key.size());
  // If the record carries a passphrase, the derived key is in the second field; otherwise it is
  // the key itself.
  const auto offered = record.key.key_cipher == KeyCipher::passphrase ? ByteView{record.second_key} : keyOf(record);
  // With the wrong key the handshake is never answered.
  return crypto::constantTimeEqual(offered, expected.bytes()) ? success : supplicantTimeout;
}

/// Returns the access point's verdict on the station's key management and key.
AssociationResult admission(const Network& network, const morvane80211_assoc_data& record) {
  using enum AssociationResult;
  if (network.deniesAssociation) return associationDenied;
  if (record.auth_upper == upperAuthentication::wps) return network.wps != WPSMode::off ? success : associationDenied;

  const auto& kind = kindOf(network.effectiveSecurity());
  if (!offers(kind, record)) return invalidAKMP;
  if (kind.credential == SecurityKind::Credential::passphrase) return checkPassphrase(network, record);
  // Any network without WEP gets an empty key here. A station that brings a WEP key to it is
  // compared with that empty key and fails the challenge, while one without a key is let in.
  const auto wepKey = kind.credential == SecurityKind::Credential::wepKey ? asBytes(network.password) : ByteView{};
  const bool usesWEP = !wepKey.empty() || hasWEPKey(record);
  return !usesWEP || crypto::constantTimeEqual(keyOf(record), wepKey) ? success : challengeFailure;
}

Station::Port portAfter(const Network& network, const morvane80211_assoc_data& record) {
  // WPS is checked first, because it may be used whatever the security of the network is.
  if (record.auth_upper == upperAuthentication::wps) return Station::Port::awaitsWPS;
  const bool uses8021X = kindOf(network.effectiveSecurity()).credential == SecurityKind::Credential::account;
  return uses8021X ? Station::Port::awaits8021X : Station::Port::authorized;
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
    // A pending join is reported as timed out before the station leaves its network.
    abandon();
    station_.leaveForGood();
    return 0;
  });
  for (const auto number : {Request::ibssMode, Request::hostAPMode}) {
    requests.on(number, Direction::set, Role::infrastructure, [this](Call& call) { return changeOwnNetwork(call); });
  }
}

std::int32_t Associator::associate(const morvane80211_assoc_data& record) {
  if (!chip_.isPowered()) return errors::poweredOff;
  const auto network = station_.findAccessPoint(ssidOf(record), record.bssid,
                                                [&](const Network& candidate) { return fits(candidate, record); });

  // The old network is left even if no access point is found for the new one.
  station_.leave();
  result_ = AssociationResult::pending;
  if (!network) {
    // Without an access point the request still succeeds, and the failure follows as a timeout
    // after 90 ms.
    end_ = chip_.after(searchTime, [this] { abandon(); });
    return 0;
  }
  // The verdict and the port are settled now. The network is captured as a copy, because the
  // configuration can change before the timer fires.
  end_ = chip_.after(network->associationTime, [this, asked = *network, result = admission(*network, record),
                                                port = portAfter(*network, record)] { finish(asked, result, port); });
  return 0;
}

void Associator::finish(const Network& asked, AssociationResult result, Station::Port port) {
  // The access point may have changed or gone since it gave its verdict.
  const auto& networks = chip_.configuration.networks;
  const auto network = std::ranges::find(networks, asked.bssid, &Network::bssid);
  // A network whose keys have changed counts as gone, so the join ends as a timeout rather than
  // with the old verdict.
  if (network == networks.end() || !hasSameKeys(*network, asked)) return abandon();

  // The station learns the outcome before the event is posted, so a client that reacts to the
  // event finds the new state. A refused join passes no port.
  station_.finishJoin(*network, result == AssociationResult::success ? std::optional{port} : std::nullopt);
  report(result, asked.bssid);
}

void Associator::abandon() {
  // Without a pending join there is nothing to report, so callers need not check. When the search
  // timer itself leads here, `end_` is still set.
  if (end_) report(AssociationResult::timeout, {});
}

void Associator::report(AssociationResult result, const MACAddress& bssid) {
  result_ = result;
  chip_.post(Role::infrastructure, Event::associationDone,
             bytesOf(joinStatus(bssid, result == AssociationResult::success)));
  // Once this is cleared, a later `abandon` reports nothing more for this join.
  end_ = {};
}

/// A network that the radio starts becomes its link, with its own address as the BSSID. No station ever joins it.
std::int32_t Associator::changeOwnNetwork(const Call& call) {
  const auto address = chip_.address(Role::infrastructure);
  if (call.value == morvane80211_apmode_data::stop) {
    // Stopping ends only the radio's own network, known by its BSSID; a link to an access point
    // stays.
    if (station_.network() && station_.network()->bssid == address) station_.leave();
    return 0;
  }

  const auto record = loadPrefix<morvane80211_apmode_data>(call.input);
  if (!record || std::ranges::count(supportedChannels, record->channel.channel) == 0) return errors::invalidArgument;
  if (!chip_.isPowered()) return errors::poweredOff;
  // The pending join is given up only after all checks, so a refused request changes nothing. Left
  // pending, it could finish later and replace the network started here.
  abandon();
  station_.startNetwork({.ssid = std::string{ssidOf(*record)},
                         .bssid = address,
                         .channel = static_cast<std::uint8_t>(record->channel.channel),
                         .hasDHCP = false});
  return 0;
}

void Associator::conditionsChanged() {
  // Other changes, such as a moved or altered network, are left to `finish`, which looks at the
  // configuration again.
  if (!chip_.isPowered()) abandon();
}

void Associator::interfaceRemoved(Role role) {
  if (role == Role::infrastructure) abandon();
}

}  // namespace standins::radio
