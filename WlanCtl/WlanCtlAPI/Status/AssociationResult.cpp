#include "WlanCtl/WlanCtlAPI/Status/AssociationResult.h"

#include <iterator>

#include "WlanCtl/Morvane80211Status.h"

namespace wlanctl {
namespace {

/// The first entry is the status for result 1.
constexpr std::int32_t namedStatuses[] = {
    0,
    kM11UnspecifiedFailureErr,
    kM11UnsupportedCapabilitiesErr,
    kM11ReassociationDeniedErr,
    kM11AssociationDeniedErr,
    kM11AuthAlgorithmUnsupportedErr,
    kM11InvalidAuthSequenceNumberErr,
    kM11ChallengeFailureErr,
    kM11TimeoutErr,
    kM11APFullErr,
    kM11UnsupportedRateSetErr,
    kM11ShortSlotUnsupportedErr,
    kM11DSSSOFDMUnsupportedErr,
    kM11InvalidElementErr,
    kM11InvalidGroupCipherErr,
    kM11InvalidPairwiseCipherErr,
    kM11InvalidAKMPErr,
    kM11UnsupportedRSNVersionErr,
    kM11InvalidRSNCapabilitiesErr,
    kM11CipherSuiteRejectedErr,
    kM11InvalidPMKErr,
    kM11SupplicantTimeoutErr,
    kM11HTFeaturesUnsupportedErr,
    kM11PCOTransitionUnsupportedErr,
};

// The statuses for the remaining results count down from `firstUnnamedStatus`, and have no text.
constexpr std::int32_t firstUnnamedResult = std::size(namedStatuses) + 1;
constexpr std::int32_t firstUnnamedStatus = -3936;
constexpr std::int32_t lastResult = 35;

}  // namespace

std::int32_t errorForAssociateResult(std::int32_t result) {
  if (result < 1 || result > lastResult) return kM11UnknownErr;
  return result < firstUnnamedResult ? namedStatuses[result - 1] : firstUnnamedStatus - (result - firstUnnamedResult);
}

}  // namespace wlanctl
