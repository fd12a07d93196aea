#pragma once

#include <cstdint>

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Base/Base.h"

/// The codes in which a stall report says what began its study and what was decided. Numbers and names leave the
/// program in reports and events.
namespace radiostatd {

/// What a stall notification reports, in "DPSN_symptom".
enum class StallSymptom : std::int32_t {
  datapathStall = 0,
  userToggle = 2,  ///< The user has switched Wi-Fi off.
  linkUp = 3,
  dnsSymptoms = 4,
};

inline bool isSymptom(const Message& notification, StallSymptom symptom) {
  return notification.i32("DPSN_symptom") == rawValue(symptom);
}

/// The bits of "DPSE_action": what has happened during the study.
enum class StudyAction : std::uint32_t {
  slowReset = 0x2,
  quickReset = 0x4,
  slowResetWithoutBudget = 0x8,
  quickResetWithoutBudget = 0x10,
  userToggleOrLinkUp = 0x20,
  dnsReset = 0x40,
  dnsReassociation = 0x80,
};

/// Why there was no quick reset, in "RSTTELEMRSQDS_suppressedReason".
BOOST_DEFINE_FIXED_ENUM_CLASS(QuickDpsSuppression, std::int32_t, kNotSuppressed, kMLPrediction, kPredictionProbability,
                              kQuickDpsDisabled, kValidationFailure, kBudgetThresholdReached, kCcaThresholdReached,
                              kTriggerDisconnectSuspected, kHighFennelActivitySuspected,
                              kValidationFailureTxSuccessInAtleastOneAC, kValidationFailureOtherErr)

/// Why DNS symptoms led to no recovery, in "RSTTELEMRSSDS_suppressedReason".
BOOST_DEFINE_FIXED_ENUM_CLASS(SymptomsDnsSuppression, std::int32_t, kSymptomsDnsNotSuppressed,
                              kSymptomsDnsBudgetThresholdReached, kSymptomsDnsSymptomsConditionsRecovered,
                              kSymptomsDnsPeerDiagnosticsStudy, kSymptomsDnsFennelActivitySuspected,
                              kSymptomsDnsCriticalAppInUse, kSymptomsDnsWiFiDisassociatedDuringStudy,
                              kSymptomsDnsAverageCcaAboveThreshold, kSymptomsDnsWiFiInterfaceNotPrimary,
                              kSymptomsDnsWiFiNetworkIsCaptive, kSymptomsDnsServerConfigurationInvalid)

/// In "RSTTELEMRSSDS_symptomsDnsRecommendation".
BOOST_DEFINE_FIXED_ENUM_CLASS(SymptomsDnsRecoveryType, std::int32_t, kSymptomsDnsRecoveryTypeNone,
                              kSymptomsDnsRecoveryTypeReset, kSymptomsDnsRecoveryTypeReassoc)

/// In "RSTTELEMRSSDS_configType".
BOOST_DEFINE_FIXED_ENUM_CLASS(DnsServerConfigType, std::int32_t, kDnsServerConfigTypeNone,
                              kDnsServerConfigTypeAutomatic, kDnsServerConfigTypeManual)

/// The name of a code of `E`, or "(unknown: 11)".
template <Enumeration E>
std::string codeName(std::int32_t code) {
  const auto known = fromRaw<E>(code);
  return known ? std::string{caseText(*known)} : fmt::format("(unknown: {})", code);
}

}  // namespace radiostatd
