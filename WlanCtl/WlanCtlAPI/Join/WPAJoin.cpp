#include "WlanCtl/WlanCtlAPI/Join/WPAJoin.h"

#include "WlanCtl/WlanCtlAPI/Join/SecurityElement.h"

namespace wlanctl {
namespace {

using Family = KeyManagement::Family;

/// Tells whether the network indicated at an earlier join (Transition Disable) that it must be joined with Simultaneous
/// Authentication of Equals (SAE) only.
bool isWPA2PersonalDisabled(const Association& association) {
  constexpr std::uint32_t wpa2Personal = 0x1;
  return (association.record.transition_disabled_flags & wpa2Personal) != 0;
}

/// Gives the flags for the other kinds of security that the driver may accept, now or when it roams.
std::uint32_t transitionFlags(const Association& association, const KeyManagementChoice& choice) {
  using enum AssociationRecord::Flag;
  const auto& network = association.network;
  switch (choice.chosen.family) {
    case Family::enterprise:
      break;
    case Family::psk:
      return association.radioHas(Capability::sae) ? saeTransition | allowsPSK : allowsPSK;
    case Family::sae:
      if (isWPA2PersonalDisabled(association)) return saeTransition | saeOnly;
      return choice.pskFallback || isTrue(network["ALLOW_WPA2_PSK"]) ? saeTransition | allowsPSK : saeOnly;
    case Family::owe:
      return isTrue(network["ALLOW_OWE_TSN"]) ? oweTransition | allowsOpen : oweOnly;
  }
  return 0;
}

/// SAE needs the passphrase, so a driver that may use SAE gets it as well as the pairwise master key (PMK).
std::int32_t storePassword(Association& association, bool mayUseSAE) {
  if (!association.password) return 0;
  auto& record = association.record;
  const auto password = *association.password;
  const auto pmk = parseWPAPassword(password, ByteView{record.ssid}.first(record.ssid_len));
  if (!pmk) return kM11ParamErr;

  if (mayUseSAE && password.size() != hexadecimalPMKLength) {
    storeKey(record.key, KeyCipher::passphrase, platform::asBytes(password));
    record.second_key_len = platform::copyPrefix(record.second_key, pmk->bytes());
  } else {
    storeKey(record.key, KeyCipher::pmk, pmk->bytes());
  }
  return 0;
}

/// Falls back to WPA2-Personal where the password or the network rules out anything newer.
std::int32_t fallBackWhereNeeded(Association& association, KeyManagementChoice& choice) {
  // Never fall back to WPA2 on a network that has disabled the transition: a forged beacon could force the weaker
  // handshake.
  if (choice.chosen.family == Family::sae && isWPA2PersonalDisabled(association)) choice.pskFallback.reset();
  const auto fallbackAuth = choice.pskFallback.value_or(KeyManagement{}).authUpper;
  const auto fallBack = [&]() -> std::int32_t {
    if (!choice.pskFallback) return kM11NotSupportedErr;
    choice.chosen = *choice.pskFallback;
    association.record.flags = 0;
    return 0;
  };

  if (association.password->size() == hexadecimalPMKLength) {
    if (fallBack() != 0) {
      logger.logError("{}: Cannot connect to authtype ({}) with 64-byte password (WPA2 type: {})", joinFunctionName,
                      choice.chosen.authUpper, fallbackAuth);
      return kM11ParamErr;
    }
    logger.log("{}: 64-byte password, use WPA2-PSK ({}) only", joinFunctionName, fallbackAuth);
  }
  if (association.network.contains("WPA_IE")) {
    logger.log("{}: WPA IE present, use WPA2-Personal ({}) only", joinFunctionName, fallbackAuth);
    return fallBack();
  }

  const auto& groupCipher = association.network["RSN_IE"]["IE_KEY_RSN_MCIPHER"];
  if (!fieldNumber<std::uint32_t>(groupCipher)) {
    logger.logError("{}: {} groupcipher", joinFunctionName, groupCipher.isNull() ? "no" : "failed to get");
    return kM11ParamErr;
  }
  if (groupCipher == rawValue(cipherType::ccmp)) return 0;
  logger.log("{}: RSN has non-AES groupcipher ({}), use WPA2-Personal ({}) only", joinFunctionName, groupCipher,
             fallbackAuth);
  return fallBack();
}

void storeKeyManagement(AssociationRecord& record, const KeyManagement& chosen) {
  record.auth_upper = chosen.authUpper;
  record.owe = chosen.family == Family::owe;
  if (!chosen.isPersonal()) storeKey(record.key, KeyCipher::none, {});  // 802.1X and OWE derive their own keys.
}

std::int32_t prepareRSN(Association& association) {
  auto choice = chooseForRSN(association);
  if (choice.status != 0) return choice.status;
  association.record.flags = transitionFlags(association, choice);

  const bool isPersonal = choice.chosen.isPersonal();
  if (const auto status = storePassword(association, isPersonal && association.radioHas(Capability::sae)))
    return status;
  if (isPersonal && association.password) {
    if (const auto status = fallBackWhereNeeded(association, choice)) return status;
  }
  storeKeyManagement(association.record, choice.chosen);
  return buildRSNElement(association, choice.chosen);
}

std::int32_t prepareWPA(Association& association) {
  const auto choice = chooseForWPA(association);
  if (choice.status != 0) return choice.status;
  if (const auto status = storePassword(association, false)) return status;
  storeKeyManagement(association.record, choice.chosen);
  return buildWPAElement(association, choice.chosen);
}

std::int32_t prepareSecurity(Association& association) {
  if (association.network.contains("RSN_IE") && association.radioHas(Capability::rsn)) return prepareRSN(association);
  if (association.network.contains("WPA_IE") && association.radioHas(Capability::wpa)) return prepareWPA(association);
  return kM11NotSupportedErr;
}

}  // namespace

std::int32_t joinWithWPA(Association& association) {
  auto& record = association.record;
  record.key.version = 1;
  record.auth_lower = LowerAuthentication::openSystem;
  if (const auto status = prepareSecurity(association)) return status;

  const bool insists = association.insistsOnMFP();
  if (insists || association.isMFPCapable()) platform::setBitInBytes(record.flag_bits, AssociationRecord::mfpCapable);
  if (insists) platform::setBitInBytes(record.flag_bits, AssociationRecord::mfpRequired);

  return association.attempt();
}

}  // namespace wlanctl
