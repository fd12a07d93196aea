#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/// These are the library's own statuses. A call may also return 0 for success, a positive error number or a driver's
/// code.
enum {
  kM11ParamErr = -3900,
  kM11NoMemoryErr = -3901,
  kM11UnknownErr = -3902,
  kM11NotSupportedErr = -3903,
  kM11FormatErr = -3904,
  kM11TimeoutErr = -3905,
  kM11UnspecifiedFailureErr = -3906,
  kM11UnsupportedCapabilitiesErr = -3907,
  kM11ReassociationDeniedErr = -3908,
  kM11AssociationDeniedErr = -3909,
  kM11AuthAlgorithmUnsupportedErr = -3910,
  kM11InvalidAuthSequenceNumberErr = -3911,
  kM11ChallengeFailureErr = -3912,
  kM11APFullErr = -3913,
  kM11UnsupportedRateSetErr = -3914,
  kM11ShortSlotUnsupportedErr = -3915,
  kM11DSSSOFDMUnsupportedErr = -3916,
  kM11InvalidElementErr = -3917,
  kM11InvalidGroupCipherErr = -3918,
  kM11InvalidPairwiseCipherErr = -3919,
  kM11InvalidAKMPErr = -3920,
  kM11UnsupportedRSNVersionErr = -3921,
  kM11InvalidRSNCapabilitiesErr = -3922,
  kM11CipherSuiteRejectedErr = -3923,
  kM11InvalidPMKErr = -3924,
  kM11SupplicantTimeoutErr = -3925,
  kM11HTFeaturesUnsupportedErr = -3926,
  kM11PCOTransitionUnsupportedErr = -3927,
  kM11NotBoundErr = -3928,
  kM11IPCErr = -3929,
  kM11NotPermittedErr = -3930,
  kM11GenericErr = -3931,
};

/// Returns the cause of this thread's last failure: the error number of a failed request, or else the status that the
/// call returned. It is not the host's `errno`.
int32_t Morvane80211LastError(void);

// All texts are constant and belong to the library.

const char* Morvane80211ErrToStr(int32_t status);
const char* convertMorvane80211ReturnToString(uint32_t driverCode);
/// Returns the error number for a driver's code, or the 802.11 status or reason that the code contains, or 0 for an
/// unknown code.
int32_t convertMorvane80211ReturnToErrno(uint32_t driverCode);
const char* convertIEEEStatusToString(uint32_t status);
const char* convertIEEEReasonToString(uint32_t reason);
const char* convertLinkStateReasonToString(uint32_t reason);
const char* convertMorvane80211IOCTLToString(int32_t request);
const char* convertMorvane80211EventToString(uint32_t eventCode);

#ifdef __cplusplus
}
#endif
