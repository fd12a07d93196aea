#include "WlanCtl/Morvane80211Join.h"
#include "WlanCtl/Morvane80211Set.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "WlanCtl/WlanCtlAPI/Join/OwnNetwork.h"
#include "WlanCtl/WlanCtlAPI/Join/WEPJoin.h"
#include "WlanCtl/WlanCtlAPI/Join/WPAJoin.h"
#include "platform/drvbus/ScanRecords.h"
#include "platform/text/Unicode.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using namespace fields;

constexpr unsigned ifReadable = mayBeAbsent | lenient;
constexpr Field networkFields[] = {
    {MEMBER(AssociationRecord, ssid).countedBy(MEMBER(AssociationRecord, ssid_len)), "SSID"},
    {MEMBER(AssociationRecord, mode), "AP_MODE", ifReadable},
    {MEMBER(AssociationRecord, transition_disabled_flags), "TRANS_DISABLED_FLAGS_ASSOC", mayBeAbsent},
    {MEMBER(AssociationRecord, band_preference), "BAND_PREFERENCE", ifReadable},
};

/// An invalid scope is left out, and the join goes ahead.
void takeColocatedScope(AssociationRecord& record, const Value& value) {
  const auto scope = value.as<std::string>().value_or("");
  const auto capacity = record.colocated_scope.size();
  if (const auto length = platform::utf16Length(scope); length == 0 || length >= capacity) {
    logger.logError("{}: Invalid length for colocatedNetworkScopeId = {}. Max allowed = {}", joinFunctionName, length,
                    capacity);
  } else if (scope.size() >= capacity || !platform::isValidUTF8(scope)) {
    logger.logError("{}: Invalid colocatedNetworkScopeId", joinFunctionName);
  } else {
    record.colocated_scope_len = platform::setFixedFieldText(record.colocated_scope, scope);
    platform::setBitInBytes(record.flag_bits, AssociationRecord::hasColocatedScope);
  }
}

/// Fills the fields that do not depend on the kind of security.
bool takeNetwork(SecretRecord<AssociationRecord>& record, const Dictionary& network) {
  record.version = 1;
  record.mode = AssociationRecord::infrastructure;
  if (!writeFields(record.bytes(), networkFields, network) || record.ssid_len == 0) return false;
  if (isTrue(network["FORCE_BSSID"]) &&
      !writeValue(record.bytes(), offsetof(AssociationRecord, bssid), mac, network["BSSID"]))
    return false;
  if (const auto* scope = network.find("COLOCATED_NETWORK_SCOPE_ID")) takeColocatedScope(record, *scope);
  return true;
}

bool takeFlagBits(AssociationRecord& record, const Value& value) {
  const auto flags = value.number<std::int32_t>();
  if (!flags || value != *flags) {
    logger.logError("{}::{}[{}] Error: Assert failure", __FILE_NAME__, joinFunctionName, __LINE__);
    return false;
  }
  record.flag_bits[0] |= *flags;
  record.flag_bits[1] |= *flags >> 8;
  return true;
}

bool isAcceptablePassword(std::string_view password) {
  constexpr std::size_t mostUTF16Units = 85;
  return platform::isValidUTF8(password) && platform::utf16Length(password) <= mostUTF16Units;
}

bool hasPrivacyBit(const Dictionary& network) {
  const auto capabilities = fieldNumber<std::uint16_t>(network["CAPABILITIES"]).value_or(0);
  return (capabilities & drvbus::morvane80211_scan_result::privacy) != 0;
}

std::int32_t joinWithoutSecurity(Association& association) {
  auto& record = association.record;
  record.auth_lower = LowerAuthentication::openSystem;
  if (isTrue(association.network["WPS_ASSOCIATE"])) {
    record.auth_upper = upperAuthentication::wps;
  } else if (hasPrivacyBit(association.network)) {
    // The scan could not use this network's WPA or RSN element. It must not be joined as an open network.
    return kM11NotSupportedErr;
  } else if (association.radioHas(Capability::owe) && record.mode == AssociationRecord::infrastructure) {
    record.flags = AssociationRecord::oweTransition | AssociationRecord::allowsOpen;
    record.owe = 1;
  }
  return association.attempt();
}

std::int32_t report(const JoinOutcome& outcome, Dictionary* details) {
  if (details != nullptr) {
    details->add("ASSOC_RET_OPEN_SYSTEM", outcome.isOpenSystem);
    details->add("ASSOC_RET_40_BIT_WEP", outcome.is40Bit);
  }
  return outcome.status;
}

std::int32_t join(Association& association, Dictionary* details) {
  const auto& network = association.network;
  if (!takeNetwork(association.record, network) || !isAcceptablePassword(association.password.value_or(""))) {
    return report({kM11ParamErr}, details);
  }

  const bool isSecured = network.contains("RSN_IE") || network.contains("WPA_IE");
  if (isSecured && association.record.mode == AssociationRecord::ibss) return joinSecuredIBSS(association);
  const auto* flags = network.find("ASSOC_FLAGS");
  if (flags != nullptr && !takeFlagBits(association.record, *flags)) return kM11ParamErr;

  if (isSecured && !isTrue(network["WPS_ASSOCIATE"])) return report({joinWithWPA(association)}, details);
  if (isTrue(network["WEP"])) return report(joinWithWEP(association), details);
  return report({joinWithoutSecurity(association)}, details);
}

}  // namespace

extern "C" std::int32_t Morvane80211Associate2(Morvane80211Ref handle, MorvaneValueRef network, const char* password,
                                               MorvaneValueRef details) {
  return exported(handle, [&] {
    const auto* description = platform::payloadOf<Dictionary>(network);
    auto* detailsOut = platform::payloadOf<Dictionary>(details);
    if (!isBound(handle) || description == nullptr) return report({kM11ParamErr}, detailsOut);
    Association association{*handle, *description};
    if (password != nullptr) association.password = password;
    return join(association, detailsOut);
  });
}

extern "C" std::int32_t Morvane80211Associate(Morvane80211Ref handle, MorvaneValueRef network, const char* password) {
  return Morvane80211Associate2(handle, network, password, nullptr);
}

extern "C" std::int32_t Morvane80211Disassociate(Morvane80211Ref handle) {
  return Morvane80211Set(handle, MORVANE80211_IOC_DISASSOCIATE, 0, nullptr, 0);
}

}  // namespace wlanctl
