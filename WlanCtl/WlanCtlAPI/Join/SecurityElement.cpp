/*
 * Builds the station's own RSN or WPA element out of what the network offers and writes it into
 * the association record. Both public builders hand a Dialect to chooseSuites, which picks the
 * ciphers and lays out the part that the two elements share. If it returns a nonzero status, the
 * builder passes that on before it touches the record. The RSN builder then appends a capability
 * word and, where the network names a group management cipher, the tail that carries it.
 */
#include "WlanCtl/WlanCtlAPI/Join/SecurityElement.h"

#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"

namespace wlanctl {
namespace {

using OUI = std::array<std::uint8_t, 3>;

constexpr ElementKind rsnElement{.id = 48};
constexpr auto wpaElement = ElementKind::vendor(wpaOUI, 1);

struct Cipher {
  std::uint8_t type;
  Capability needs;
  // False for WEP, which is accepted as a network's group cipher but is not chosen as the pairwise
  // one.
  bool isPairwise;
};

/// The ciphers are listed with the strongest first.
constexpr Cipher ciphers[] = {
    {cipherType::gcmp256, Capability::gcmp, true}, {cipherType::gcmp128, Capability::gcmp, true},
    {cipherType::ccmp, Capability::ccmp, true},    {cipherType::tkip, Capability::tkip, true},
    {cipherType::wep104, Capability::wep, false},  {cipherType::wep40, Capability::wep, false},
};

/// The group management ciphers are BIP-CMAC-128, BIP-GMAC-128, BIP-GMAC-256 and BIP-CMAC-256.
constexpr std::int32_t managementCipherTypes[] = {6, 11, 12, 13};

/// The RSN and WPA elements list their suites in the same way, except for these details.
struct Dialect {
  OUI oui;
  std::span<const Cipher> ciphers;
  const char* elementKey;
  const char* groupCipherKey;
  const char* pairwiseCiphersKey;
};

constexpr Dialect rsn{ieee80211OUI, ciphers, "RSN_IE", "IE_KEY_RSN_MCIPHER", "IE_KEY_RSN_UCIPHERS"};
// Skips the two GCMP entries, so the WPA list begins at CCMP. A cipher added ahead of CCMP in the
// table needs a larger offset here.
constexpr Dialect wpa{wpaOUI, std::span{ciphers}.subspan(2), "WPA_IE", "IE_KEY_WPA_MCIPHER", "IE_KEY_WPA_UCIPHERS"};

auto word(std::uint16_t number) { return littleEndian(number); }

/// Gives the version, the group cipher, and one-entry lists for the pairwise cipher and the key management.
std::int32_t chooseSuites(const Dialect& dialect, const Association& association, const KeyManagement& keyManagement,
                          ByteString& suites) {
  const auto& offered = association.network[dialect.elementKey];
  // The network dictates the group cipher, so strength plays no part: a type outside the dialect's
  // list gives kM11ParamErr, and one the radio lacks gives kM11NotSupportedErr.
  const auto group = std::ranges::find_if(
      dialect.ciphers, [&](const Cipher& cipher) { return offered[dialect.groupCipherKey] == cipher.type; });
  if (group == dialect.ciphers.end()) return kM11ParamErr;
  if (!association.radioHas(group->needs)) return kM11NotSupportedErr;

  // The search stops at the first match, so the table's order is what makes this the strongest. If
  // the network lists types 2 and 4, a radio with CCMP gets 4, and one with only TKIP gets 2.
  const auto pairwise = std::ranges::find_if(dialect.ciphers, [&](const Cipher& cipher) {
    return cipher.isPairwise && association.radioHas(cipher.needs) &&
           listsSuite(offered[dialect.pairwiseCiphersKey], cipher.type);
  });
  if (pairwise == dialect.ciphers.end()) return kM11ParamErr;

  constexpr std::uint16_t version = 1, count = 1;
  suites = joined(word(version), dialect.oui, group->type, word(count), dialect.oui, pairwise->type, word(count),
                  dialect.oui, keyManagement.type);
  return 0;
}

// The required bit is set only together with the capable bit, so the word is 0, 0x80 or 0xC0. A
// network that isn't capable still sees 0x80 from an SAE radio when the key management is
// personal.
std::uint16_t ownRSNCapabilities(const Association& association, const KeyManagement& keyManagement) {
  constexpr std::uint16_t mfpRequired = 0x40, mfpCapable = 0x80;
  if (!association.radioProtectsManagementFrames()) return 0;
  if (association.isMFPCapable()) {
    return association.isMFPRequired() || association.insistsOnMFP() ? mfpCapable | mfpRequired : mfpCapable;
  }
  return association.radioHas(Capability::sae) && keyManagement.isPersonal() ? mfpCapable : 0;
}

/// Gives the end of the element: an empty list of PMKIDs and the group management cipher, if the network has one.
ByteString managementCipherOf(const Dictionary& network) {
  const auto type = fieldNumber<std::int32_t>(network["RSN_IE"]["IE_KEY_RSN_BCIPHER"]).value_or(0);
  if (type == 0) return {};
  // The group management cipher comes after the PMKID list in an RSN element, so the empty list's
  // count must be written even though it holds nothing.
  constexpr std::uint16_t pmkidCount = 0;
  if (std::ranges::count(managementCipherTypes, type) != 0) {
    return joined(word(pmkidCount), ieee80211OUI, static_cast<std::uint8_t>(type));
  }
  WlcLog2(kWlcLogAssoc, "<%s[%d]> %s: unknown BIP type %d", nrv_tag(), nrv_pid(), "_buildRSNIE", type);
  return joined(word(pmkidCount));
}

}  // namespace

std::int32_t buildRSNElement(Association& association, const KeyManagement& keyManagement) {
  ByteString suites;
  if (const auto status = chooseSuites(rsn, association, keyManagement, suites)) return status;
  const auto capabilities = word(ownRSNCapabilities(association, keyManagement));
  auto& record = association.record;
  record.element_len = platform::copyPrefix(
      record.element, element(rsnElement, suites, capabilities, managementCipherOf(association.network)));
  return 0;
}

std::int32_t buildWPAElement(Association& association, const KeyManagement& keyManagement) {
  ByteString suites;
  // The WPA element ends with the key management, without a capability word or a management
  // cipher.
  if (const auto status = chooseSuites(wpa, association, keyManagement, suites)) return status;
  auto& record = association.record;
  record.element_len = platform::copyPrefix(record.element, element(wpaElement, suites));
  return 0;
}

}  // namespace wlanctl
