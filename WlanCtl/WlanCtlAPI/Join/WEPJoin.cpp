/*
 * Joins a WEP network by trying pairs of authentication and key length until a result is worth
 * returning. A Morvane base station that isn't marked as open system gets shared-key attempts
 * first. After that a password that spells out a key is tried with open system, and only a Morvane
 * base station gets the hashed passphrase. The attempts all go through one function that
 * overwrites the authentication and key in the same record, so they must run one after another.
 */
#include "WlanCtl/WlanCtlAPI/Join/WEPJoin.h"

#include "WlanCtl/Morvane80211Logging.h"

namespace wlanctl {
namespace {

using enum KeyCipher;

/// These OUIs identify Morvane base stations that are too old to send the Morvane element.
constexpr std::array<std::uint8_t, 3> morvaneOUIs[] = {{0x00, 0x02, 0x2D}, {0x00, 0x30, 0x65}};

/// Only Morvane base stations hash a passphrase as this library does, and they prefer shared-key authentication.
bool isMakersBaseStation(const Dictionary& network) {
  if (network.contains("MORVANE_IE")) return true;
  // A BSSID that doesn't parse counts as another maker's.
  const auto bssid = parseMAC(network["BSSID"].as<std::string>().value_or(""));
  return bssid && std::ranges::count(morvaneOUIs, std::array{(*bssid)[0], (*bssid)[1], (*bssid)[2]}) != 0;
}

// With hashing refused, this holds only if the password is itself a key of the cipher's length.
// The password must be set, which joinWithWEP checks first.
bool spellsOutKey(const Association& association, KeyCipher cipher) {
  return parseWEPPassword(*association.password, cipher, WEPHashing::refused).has_value();
}

JoinOutcome attempt(Association& association, LowerAuthentication authentication, KeyCipher cipher) {
  // The status starts as an error, so a password that yields no key of this length returns it
  // without a join attempt and leaves the record as it was.
  JoinOutcome outcome{kM11ParamErr, authentication == LowerAuthentication::openSystem, cipher == wep40};
  if (const auto key = parseWEPPassword(*association.password, cipher, WEPHashing::allowed)) {
    association.record.auth_lower = authentication;
    storeKey(association.record.key, cipher, key->bytes());
    outcome.status = association.attempt();
  }
  return outcome;
}

JoinOutcome attemptSharedKey(Association& association, KeyCipher cipher) {
  return attempt(association, LowerAuthentication::sharedKey, cipher);
}

bool wantsOtherAuthentication(const JoinOutcome& outcome) { return outcome.status == kM11AuthAlgorithmUnsupportedErr; }

JoinOutcome beginWithSharedKey(Association& association) {
  const bool isIBSS = association.record.mode == AssociationRecord::ibss;
  if (!isTrue(association.network["WEP40"]) && !(isIBSS && spellsOutKey(association, wep40))) {
    const auto outcome = attemptSharedKey(association, wep104);
    // Any failure other than a refused algorithm leads on to the 40-bit key. A refused algorithm
    // is returned at once, because the caller then turns to open system.
    if (outcome.status == 0 || wantsOtherAuthentication(outcome)) return outcome;
  }
  return attemptSharedKey(association, wep40);
}

JoinOutcome joinWithSpelledOutKey(Association& association, KeyCipher cipher) {
  const auto outcome = attempt(association, LowerAuthentication::openSystem, cipher);
  return wantsOtherAuthentication(outcome) ? attemptSharedKey(association, cipher) : outcome;
}

std::int32_t refusePassphrase() {
  WlcLog("OpenSystem WEP: pw doesn't parse to either 40/104");
  return kM11ChallengeFailureErr;
}

JoinOutcome joinWithPassphrase(Association& association) {
  if (!isTrue(association.network["WEP40"])) {
    const auto outcome = attemptSharedKey(association, wep104);
    if (wantsOtherAuthentication(outcome)) return {refusePassphrase()};
    // Only a failed challenge suggests that the key was wrong and makes the 40-bit hash worth
    // trying, so success and other errors end here.
    if (outcome.status != kM11ChallengeFailureErr) return outcome;
  }
  auto outcome = attemptSharedKey(association, wep40);
  if (wantsOtherAuthentication(outcome)) outcome.status = attemptSharedKey(association, wep104).status;
  return outcome;
}

}  // namespace

JoinOutcome joinWithWEP(Association& association) {
  if (!association.password) return {kM11ParamErr};
  association.record.key.key_flags = drvbus::morvane80211_key::forAllTraffic;

  const bool isMakers = isMakersBaseStation(association.network);
  if (isMakers && !isTrue(association.network["WEPOPENSYSTEM"])) {
    // Only a refused algorithm falls through to the attempts below; success and every other
    // failure are final.
    if (const auto outcome = beginWithSharedKey(association); !wantsOtherAuthentication(outcome)) return outcome;
  }
  for (const auto cipher : {wep40, wep104}) {
    if (spellsOutKey(association, cipher)) return joinWithSpelledOutKey(association, cipher);
  }
  return isMakers ? joinWithPassphrase(association) : JoinOutcome{.status = refusePassphrase(), .isOpenSystem = true};
}

}  // namespace wlanctl
