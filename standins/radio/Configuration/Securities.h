/*
 * Maps security settings of radioport to what an access point of that kind announces: its name,
 * the credential it asks for, its key management suites and its frame protection. The table is
 * built at compile time, and kindOf looks a row up by its setting. A row names only what differs
 * from an open network, since the fields left out default to none.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string_view>

#include "platform/radioport/JoinedNetwork.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

/// The authentication and key management (AKM) suite types of IEEE 802.11.
enum class AKM : std::uint8_t { none = 0, ieee8021X = 1, psk = 2, sha256_8021X = 5, sae = 8, owe = 18 };

/// What an access point with one kind of security announces and demands.
struct SecurityKind {
  // An account goes with the enterprise kinds and with DynamicWEP. OWE asks for nothing, just like
  // Open.
  enum class Credential { none, wepKey, passphrase, account };
  /// Management frame protection (MFP), as bits of the RSN capabilities.
  enum class MFP : std::uint16_t { none = 0, capable = 0x80, required = 0xC0 };

  radioport::Security security;
  std::string_view name;  ///< As radio.json and radioctl spell it.
  Credential credential = Credential::none;
  AKM wpaSuite = AKM::none;
  // Filled from the front, because hasRSN looks at the first slot alone. WPA3 gives {sae, none},
  // and WPA2/WPA3 gives {psk, sae}.
  std::array<AKM, 2> rsnSuites{};
  MFP mfp = MFP::none;

  constexpr bool hasRSN() const { return rsnSuites.front() != AKM::none; }
};

inline constexpr auto securityKinds = [] {
  using enum SecurityKind::Credential;
  using radioport::Security;
  using MFP = SecurityKind::MFP;
  return std::to_array<SecurityKind>({
      {.security = Security::open, .name = "Open"},
      {.security = Security::owe, .name = "OWE", .rsnSuites = {AKM::owe}, .mfp = MFP::required},
      {.security = Security::wep, .name = "WEP", .credential = wepKey},
      {.security = Security::dynamicWEP, .name = "DynamicWEP", .credential = account},
      {.security = Security::wpaPersonal, .name = "WPA", .credential = passphrase, .wpaSuite = AKM::psk},
      {.security = Security::wpaMixedPersonal,
       .name = "WPA/WPA2",
       .credential = passphrase,
       .wpaSuite = AKM::psk,
       .rsnSuites = {AKM::psk}},
      {.security = Security::wpa2Personal, .name = "WPA2", .credential = passphrase, .rsnSuites = {AKM::psk}},
      {.security = Security::wpa3Transition,
       .name = "WPA2/WPA3",
       .credential = passphrase,
       .rsnSuites = {AKM::psk, AKM::sae},
       .mfp = MFP::capable},
      {.security = Security::wpa3Personal,
       .name = "WPA3",
       .credential = passphrase,
       .rsnSuites = {AKM::sae},
       .mfp = MFP::required},
      {.security = Security::wpaEnterprise, .name = "WPAEnterprise", .credential = account, .wpaSuite = AKM::ieee8021X},
      {.security = Security::wpa2Enterprise,
       .name = "WPA2Enterprise",
       .credential = account,
       .rsnSuites = {AKM::ieee8021X}},
      {.security = Security::wpa3Enterprise,
       .name = "WPA3Enterprise",
       .credential = account,
       .rsnSuites = {AKM::sha256_8021X},
       .mfp = MFP::required},
  });
}();

// The setting must have a row, because the result of the search is dereferenced as it is. The
// reference stays valid for the whole run, since the table has static storage.
constexpr const SecurityKind& kindOf(radioport::Security security) {
  return *std::ranges::find(securityKinds, security, &SecurityKind::security);
}

}  // namespace standins::radio
