/*
 * Translates between a network's security and the keys that describe it in a cloud record. Writing
 * looks up the security in a table of forms and sets the matching elements. Reading goes the other
 * way without the table, by testing which keys are present and which AKMs the RSN element offers.
 * The two must agree, so a new row in the table needs a matching test in readSecurity().
 */
#include "zevovaze/Cloud/CloudSecurity.h"

namespace zevovaze {
namespace {

using platform::Array;
using platform::Dictionary;
using wavekit::Security;

constexpr auto eapKey = "IS_NETWORK_EAP";
constexpr auto wepKey = "WEP";
constexpr auto wpaKey = "WPA_IE";
constexpr auto rsnKey = "RSN_IE";
constexpr auto wpa3Key = "WPA3_RSN_IE";
constexpr auto rsnAKMsKey = "IE_KEY_RSN_AUTHSELS";

// The suite types of IEEE 802.11 for ciphers, and for authentication and key management (AKM).
constexpr int tkip = 2, ccmp = 4;
constexpr int akm8021X = 1, akmPSK = 2, akm8021XSHA256 = 5, akmSAE = 8;

// `mixed` stands for a WPA and an RSN element together. `rsn` and `wpa3` have the same layout but
// are stored under different keys.
enum class Elements { none, wpa, mixed, rsn, wpa3, wpa3Transition };

struct SecurityForm {
  Security security;
  Elements elements = Elements::none;
  // Rows without elements or 802.1X keep this default, which then serves only to make isEAP()
  // false.
  int akm = akmPSK;
  bool allowsWEP = false;

  bool isEAP() const { return akm == akm8021X || akm == akm8021XSHA256; }
};

// The open network must stay first, because formOf() falls back to the first row.
constexpr SecurityForm securityForms[] = {
    {.security = Security::none},
    {.security = Security::wep, .allowsWEP = true},
    {.security = Security::personal, .elements = Elements::mixed, .allowsWEP = true},
    {.security = Security::wpaPersonal, .elements = Elements::wpa},
    {.security = Security::wpaPersonalMixed, .elements = Elements::mixed},
    {.security = Security::wpa2Personal, .elements = Elements::rsn},
    {.security = Security::wpa3Transition, .elements = Elements::wpa3Transition},
    {.security = Security::wpa3Personal, .elements = Elements::wpa3, .akm = akmSAE},
    {.security = Security::dynamicWEP, .akm = akm8021X, .allowsWEP = true},
    {.security = Security::enterprise, .elements = Elements::mixed, .akm = akm8021X, .allowsWEP = true},
    {.security = Security::wpaEnterprise, .elements = Elements::wpa, .akm = akm8021X},
    {.security = Security::wpaEnterpriseMixed, .elements = Elements::mixed, .akm = akm8021X},
    {.security = Security::wpa2Enterprise, .elements = Elements::rsn, .akm = akm8021X},
    {.security = Security::wpa3Enterprise, .elements = Elements::rsn, .akm = akm8021XSHA256},
};

/// A kind that the table lacks has the form of an open network.
const SecurityForm& formOf(Security security) {
  const auto* form = std::ranges::find(securityForms, security, &SecurityForm::security);
  return form != std::end(securityForms) ? *form : securityForms[0];
}

Dictionary wpaElement(Array pairwiseCiphers, int akm) {
  return {{"IE_KEY_WPA_VERSION", 1},
          {"IE_KEY_WPA_MCIPHER", tkip},
          {"IE_KEY_WPA_UCIPHERS", std::move(pairwiseCiphers)},
          {"IE_KEY_WPA_AUTHSELS", Array{akm}}};
}

Dictionary rsnElement(int groupCipher, Array pairwiseCiphers, Array akms) {
  return {{"IE_KEY_RSN_VERSION", 1},
          {"IE_KEY_RSN_MCIPHER", groupCipher},
          {"IE_KEY_RSN_UCIPHERS", std::move(pairwiseCiphers)},
          {rsnAKMsKey, std::move(akms)}};
}

bool rsnOffers(const Dictionary& record, int akm) {
  // A record may hold something other than a list here, or no element at all. The pointer is then
  // null and the answer is no.
  const auto* akms = record[rsnKey][rsnAKMsKey].get<Array>();
  return akms != nullptr && std::ranges::count(*akms, platform::Value{akm}) > 0;
}

}  // namespace

// Keys are only added, never cleared, so `record` must come without security keys. A leftover
// WPA3_RSN_IE beside a new RSN_IE, for example, would read as WPA3 transition.
void writeSecurity(Security security, Dictionary& record) {
  const auto& form = formOf(security);
  record.set(eapKey, form.isEAP());
  if (form.allowsWEP) record.set(wepKey, true);
  switch (form.elements) {
    case Elements::none:
      return;
    case Elements::wpa:
      return record.set(wpaKey, wpaElement({tkip}, form.akm));
    case Elements::mixed:
      // Both elements name TKIP as the group cipher, but the WPA one lists TKIP first among the
      // pairwise ciphers and the RSN one CCMP.
      record.set(wpaKey, wpaElement({tkip, ccmp}, form.akm));
      return record.set(rsnKey, rsnElement(tkip, {ccmp, tkip}, {form.akm}));
    case Elements::rsn:
      return record.set(rsnKey, rsnElement(ccmp, {ccmp}, {form.akm}));
    case Elements::wpa3:
      return record.set(wpa3Key, rsnElement(ccmp, {ccmp}, {form.akm}));
    case Elements::wpa3Transition:
      // This form does not use WPA3_RSN_IE, so readSecurity() has to recognize it by SAE in the
      // AKM list.
      return record.set(rsnKey, rsnElement(ccmp, {ccmp}, {akmSAE, akmPSK}));
  }
}

// The first test that fits wins, so the more specific ones come first. If `hasRSN` alone were
// tested earlier, a WPA3 record with 802.1X would read as WPA2.
Security readSecurity(const Dictionary& record) {
  const bool isEAP = isEAPRecord(record);
  // WEP must be true to count, whereas for the elements it is enough that the key exists.
  const bool hasWEP = record[wepKey] == true;
  const bool hasWPA = record.contains(wpaKey);
  const bool hasRSN = record.contains(rsnKey);
  if (record.contains(wpa3Key)) return hasRSN ? Security::wpa3Transition : Security::wpa3Personal;
  if (rsnOffers(record, akmSAE)) return Security::wpa3Transition;
  // The AKM alone is not enough: without the EAP mark, a record with just this RSN element reads
  // as `wpa2Personal`.
  if (isEAP && rsnOffers(record, akm8021XSHA256)) return Security::wpa3Enterprise;
  // WEP matters here only beside both elements. With RSN and WEP but no WPA, the result is a WPA2
  // kind.
  if (hasRSN && hasWPA && hasWEP) return isEAP ? Security::enterprise : Security::personal;
  if (hasRSN && hasWPA) return isEAP ? Security::wpaEnterpriseMixed : Security::wpaPersonalMixed;
  if (hasRSN) return isEAP ? Security::wpa2Enterprise : Security::wpa2Personal;
  if (hasWPA) return isEAP ? Security::wpaEnterprise : Security::wpaPersonal;
  if (hasWEP) return isEAP ? Security::dynamicWEP : Security::wep;
  return Security::none;
}

// A missing mark, or one that is not a boolean, counts as no EAP.
bool isEAPRecord(const Dictionary& record) { return record[eapKey] == true; }

}  // namespace zevovaze
