#include "WlanCtl/WlanCtlAPI/Join/SecurityElement.h"

#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Elements/ElementKind.h"

namespace wlanctl {
namespace {

using OUI = std::array<std::uint8_t, 3>;

constexpr std::uint8_t rsnElementID = 48;
constexpr std::uint8_t wpaVendorType = 1;

struct Cipher {
  std::uint8_t type;
  Capability needs;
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
constexpr Dialect wpa{wpaOUI, std::span{ciphers}.subspan(2), "WPA_IE", "IE_KEY_WPA_MCIPHER", "IE_KEY_WPA_UCIPHERS"};

void appendWord(ByteString& body, std::uint16_t word) { platform::append(body, platform::bytesOf(word)); }

void appendSuite(ByteString& body, const OUI& oui, std::uint8_t type) {
  platform::append(body, oui);
  body.push_back(type);
}

/// Appends the version, the group cipher, and one-entry lists for the pairwise cipher and the key management.
std::int32_t appendSuites(ByteString& body, const Dialect& dialect, const Association& association,
                          const KeyManagement& keyManagement) {
  const auto& offered = association.network[dialect.elementKey];
  const auto group = std::ranges::find_if(
      dialect.ciphers, [&](const Cipher& cipher) { return offered[dialect.groupCipherKey] == cipher.type; });
  if (group == dialect.ciphers.end()) return kM11ParamErr;
  if (!association.radioHas(group->needs)) return kM11NotSupportedErr;

  const auto pairwise = std::ranges::find_if(dialect.ciphers, [&](const Cipher& cipher) {
    return cipher.isPairwise && association.radioHas(cipher.needs) &&
           listsSuite(offered[dialect.pairwiseCiphersKey], cipher.type);
  });
  if (pairwise == dialect.ciphers.end()) return kM11ParamErr;

  constexpr std::uint16_t version = 1, count = 1;
  appendWord(body, version);
  appendSuite(body, dialect.oui, group->type);
  for (const auto type : {pairwise->type, keyManagement.type}) {
    appendWord(body, count);
    appendSuite(body, dialect.oui, type);
  }
  return 0;
}

std::uint16_t ownRSNCapabilities(const Association& association, const KeyManagement& keyManagement) {
  constexpr std::uint16_t mfpRequired = 0x40, mfpCapable = 0x80;
  if (!association.radioProtectsManagementFrames()) return 0;
  if (association.isMFPCapable()) {
    return association.isMFPRequired() || association.insistsOnMFP() ? mfpCapable | mfpRequired : mfpCapable;
  }
  return association.radioHas(Capability::sae) && keyManagement.isPersonal() ? mfpCapable : 0;
}

void appendManagementCipher(ByteString& body, const Dictionary& network) {
  const auto type = fieldNumber<std::int32_t>(network["RSN_IE"]["IE_KEY_RSN_BCIPHER"]).value_or(0);
  if (type == 0) return;
  constexpr std::uint16_t pmkidCount = 0;
  appendWord(body, pmkidCount);
  if (std::ranges::count(managementCipherTypes, type) != 0) {
    appendSuite(body, ieee80211OUI, type);
  } else {
    WlcLog2(kWlcLogAssoc, "<%s[%d]> %s: unknown BIP type %d", nrv_tag(), nrv_pid(), "_buildRSNIE", type);
  }
}

std::int32_t storeElement(AssociationRecord& record, std::uint8_t id, ByteView body) {
  ByteString element;
  if (!appendTLV(element, tlv::elements, id, body)) return kM11ParamErr;
  record.element_len = platform::copyPrefix(record.element, element);
  return 0;
}

}  // namespace

std::int32_t buildRSNElement(Association& association, const KeyManagement& keyManagement) {
  ByteString body;
  if (const auto status = appendSuites(body, rsn, association, keyManagement)) return status;
  appendWord(body, ownRSNCapabilities(association, keyManagement));
  appendManagementCipher(body, association.network);
  return storeElement(association.record, rsnElementID, body);
}

std::int32_t buildWPAElement(Association& association, const KeyManagement& keyManagement) {
  ByteString body;
  appendSuite(body, wpaOUI, wpaVendorType);
  if (const auto status = appendSuites(body, wpa, association, keyManagement)) return status;
  return storeElement(association.record, ElementKind::vendorSpecificID, body);
}

}  // namespace wlanctl
