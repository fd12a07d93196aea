#include "WlanCtl/WlanCtlAPI/Join/OwnNetwork.h"

#include "WlanCtl/WlanCtlAPI/Fields/SettingFields.h"
#include "WlanCtl/WlanCtlAPI/Join/SecurityElement.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"

namespace wlanctl {
namespace {

using namespace fields;
using APModeRecord = drvbus::morvane80211_apmode_data;

constexpr Field parameterFields[] = {
    {MEMBER(APModeRecord, auth_lower), "AP_MODE_AUTH_LOWER"},
    {MEMBER(APModeRecord, auth_upper), "AP_MODE_AUTH_UPPER", mayBeAbsent},
    {MEMBER(APModeRecord, channel.channel), "CHANNEL"},
    {MEMBER(APModeRecord, key.key_cipher), "AP_MODE_CYPHER_TYPE"},
    {MEMBER(APModeRecord, elements).countedBy(MEMBER(APModeRecord, elements_len)), "AP_MODE_IE_LIST", mayBeAbsent},
};

/// This RSN element offers CCMP as group and pairwise cipher, PSK, and four pairwise replay counters.
constexpr std::uint8_t ibssRSNElement[] = {0x30, 0x14, 0x01, 0x00, 0x00, 0x0F, 0xAC, 0x04, 0x01, 0x00, 0x00,
                                           0x0F, 0xAC, 0x04, 0x01, 0x00, 0x00, 0x0F, 0xAC, 0x02, 0x08, 0x00};

bool matchesIBSSElement(const Value& rsn) {
  const auto& capabilities = rsn["IE_KEY_RSN_CAPS"];
  return rsn["IE_KEY_RSN_VERSION"] == 1 && rsn["IE_KEY_RSN_MCIPHER"] == rawValue(cipherType::ccmp) &&
         listsSuite(rsn["IE_KEY_RSN_UCIPHERS"], cipherType::ccmp) &&
         listsSuite(rsn["IE_KEY_RSN_AUTHSELS"], keyManagementType::psk) && !isTrue(capabilities["PRE_AUTH"]) &&
         !isTrue(capabilities["NO_PAIRWISE"]) && capabilities["PTKSA_REPLAY_COUNTERS"] == 4 &&
         capabilities["GTKSA_REPLAY_COUNTERS"] == 1;
}

bool takeSSID(SecretRecord<APModeRecord>& record, const Dictionary& parameters) {
  const auto write = [&](const Kind& kind, const Value& value) {
    return writeValue(record.bytes(), offsetof(APModeRecord, ssid), kind.countedAt(offsetof(APModeRecord, ssid_len)),
                      value);
  };
  const auto* bytes = parameters.find("AP_MODE_SSID_BYTES");
  return bytes != nullptr ? write(data(longestSSID), *bytes) && record.ssid_len != 0 : write(ssid, parameters["SSID"]);
}

/// Fills the whole record except its key.
bool takeParameters(SecretRecord<APModeRecord>& record, const Dictionary& parameters) {
  constexpr std::uint32_t automaticPHYMode = 1;
  if (!writeFields(record.bytes(), parameterFields, parameters) || !takeSSID(record, parameters)) return false;
  record.version = record.channel.version = 1;
  record.channel.flags =
      fieldNumber<std::uint32_t>(parameters["CHANNEL_FLAGS"]).value_or(defaultChannelFlags(record.channel.channel));
  record.phy_mode = fieldNumber<std::uint32_t>(parameters["AP_MODE_PHY_MODE"]).value_or(automaticPHYMode);
  return true;
}

/// The library cannot set up SAE on a network that it hosts. If the radio or the key rules out SAE anyway, the other
/// requested kinds of key management go ahead without it. Otherwise the request is refused.
bool leaveOutSAE(APModeRecord& record, const Handle& handle, std::string_view password) {
  constexpr std::uint16_t saeKinds = upperAuthentication::sae | upperAuthentication::ftSAE;
  if ((record.auth_upper & saeKinds) == 0) return true;
  if (hasCapability(handle.binding()->capabilities, Capability::sae) && password.size() != hexadecimalPMKLength)
    return false;
  record.auth_upper &= ~saeKinds;
  if (record.auth_upper != upperAuthentication::none) return true;
  logger.logError("_startAPMode: SAE-only mode but device not supporting SAE, or wrong keyLen ({})", password.size());
  return false;
}

/// A password ends up in the record's key, or the network is refused, so that an open one never passes for secured. An
/// empty password counts as none.
std::int32_t takeKey(APModeRecord& record, const Handle& handle, std::string_view password) {
  namespace upper = upperAuthentication;
  constexpr std::uint16_t pskKinds = upper::wpaPSK | upper::wpa2PSK | upper::ftPSK | upper::sha256PSK;
  constexpr std::size_t longestPassword = 127;
  const auto cipher = record.key.key_cipher;
  if (password.empty() != (cipher == KeyCipher::none) || password.size() > longestPassword) return kM11ParamErr;
  if (!leaveOutSAE(record, handle, password)) return kM11NotSupportedErr;

  if (cipher == KeyCipher::wep40 || cipher == KeyCipher::wep104) {
    const auto key = parseWEPPassword(password, cipher, WEPHashing::allowed);
    if (!key) return kM11ParamErr;
    storeKey(record.key, cipher, key->bytes());
    record.key.key_flags = drvbus::morvane80211_key::forAllTraffic;
  } else if (cipher != KeyCipher::none && cipher != KeyCipher::pmk) {
    return kM11NotSupportedErr;
  }
  if ((record.auth_upper & pskKinds) == 0) return cipher == KeyCipher::pmk ? kM11ParamErr : 0;

  const auto pmk = parseWPAPassword(password, ByteView{record.ssid}.first(record.ssid_len));
  if (!pmk) return kM11ParamErr;
  storeKey(record.key, KeyCipher::pmk, pmk->bytes());
  if (record.mode == APModeRecord::ibss) platform::copyPrefix(record.rsn_element, ibssRSNElement);
  return 0;
}

/// The password is passed separately, so that a join need not copy it into a dictionary.
std::int32_t start(const Handle& handle, const Dictionary& parameters, std::string_view password, Request type) {
  SecretRecord<APModeRecord> record;
  record.mode = type == Request::ibssMode ? APModeRecord::ibss : APModeRecord::hostAP;
  if (!takeParameters(record, parameters)) return kM11ParamErr;
  if (const auto status = takeKey(record, handle, password)) return status;

  const auto error = transact(handle, Direction::set, type, record.bytes(), APModeRecord::start).error;
  return error == errors::operationNotSupported ? error : mappedStatus(error);
}

}  // namespace

std::int32_t startAPMode(const Handle& handle, const Dictionary& parameters, Request type) {
  const auto& key = parameters["AP_MODE_KEY"];
  const auto* password = key.get<std::string>();
  if (password == nullptr && !key.isNull()) return kM11ParamErr;
  return start(handle, parameters, password != nullptr ? *password : std::string_view{}, type);
}

std::int32_t joinSecuredIBSS(const Association& association) {
  const auto& network = association.network;
  if (!matchesIBSSElement(network["RSN_IE"]) || !network.contains("CHANNEL_FLAGS")) return kM11ParamErr;
  const Dictionary parameters{
      {"AP_MODE_AUTH_LOWER", rawValue(LowerAuthentication::openSystem)},
      {"AP_MODE_AUTH_UPPER", rawValue(upperAuthentication::wpa2PSK)},
      {"AP_MODE_CYPHER_TYPE", rawValue(KeyCipher::pmk)},
      {"AP_MODE_SSID_BYTES", network["SSID"]},
      {"CHANNEL", network["CHANNEL"]},
      {"CHANNEL_FLAGS", network["CHANNEL_FLAGS"]},
  };
  return start(association.handle, parameters, association.password.value_or(""), Request::ibssMode);
}

}  // namespace wlanctl
