#pragma once

#include "WlanCtl/WlanCtlAPI/Join/Association.h"

namespace wlanctl {

/// The authentication and key management (AKM) suite types of IEEE 802.11. The WPA element has only the first two.
namespace keyManagementType {
enum : std::uint8_t {
  ieee8021X = 1,
  psk = 2,
  ft8021X = 3,
  ftPSK = 4,
  sha256_8021X = 5,
  sha256PSK = 6,
  sae = 8,
  ftSAE = 9,
  sha384_8021X = 12,
  ftSHA384_8021X = 13,
  owe = 18,
};
}  // namespace keyManagementType

/// One AKM suite, with the driver's number for it.
struct KeyManagement {
  enum class Family { enterprise, psk, sae, owe };

  std::uint8_t type = 0;
  Family family{};
  std::uint16_t authUpper = upperAuthentication::none;

  bool isPersonal() const { return family == Family::psk || family == Family::sae; }
};

struct KeyManagementChoice {
  std::int32_t status = 0;  ///< The other members are valid only if this is 0.
  KeyManagement chosen{};
  std::optional<KeyManagement> pskFallback{};  ///< The WPA2-Personal suite to use if `chosen` cannot be.
};

/// Chooses the caller's "AUTH_SEL_OVERRIDE", or else the strongest suite of the RSN element that the radio supports.
KeyManagementChoice chooseForRSN(const Association& association);
/// Chooses the override, or else the first known suite of the WPA element.
KeyManagementChoice chooseForWPA(const Association& association);

}  // namespace wlanctl
