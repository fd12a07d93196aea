#include "WlanCtl/WlanCtlAPI/Join/KeyManagement.h"

namespace wlanctl {
namespace {

namespace type = keyManagementType;
namespace upper = upperAuthentication;
using enum KeyManagement::Family;

enum Need : unsigned {
  needsFT = 1 << 0,
  needsSAE = 1 << 1,
  needsSHA384 = 1 << 2,
  needsOWE = 1 << 3,
  needsMFP = 1 << 4
};

struct Suite : KeyManagement {
  unsigned needs = 0;
};

/// The suites are listed in order of preference. FT stands for fast BSS transition.
constexpr Suite rsnSuites[] = {
    {{type::ftSHA384_8021X, enterprise, upper::ftSHA384_8021X}, needsSHA384 | needsMFP | needsFT},
    {{type::ft8021X, enterprise, upper::ft8021X}, needsFT},
    {{type::sha384_8021X, enterprise, upper::sha384_8021X}, needsSHA384 | needsMFP},
    {{type::sha256_8021X, enterprise, upper::sha256_8021X}},
    {{type::ieee8021X, enterprise, upper::wpa2}},
    {{type::ftSAE, sae, upper::ftSAE}, needsSAE | needsMFP | needsFT},
    {{type::sae, sae, upper::sae}, needsSAE | needsMFP},
    {{type::ftPSK, psk, upper::ftPSK}, needsFT},
    {{type::sha256PSK, psk, upper::sha256PSK}},
    {{type::psk, psk, upper::wpa2PSK}},
    {{type::owe, owe, upper::none}, needsOWE},
};

constexpr std::uint8_t overridableTypes[] = {type::ieee8021X, type::psk, type::sha256_8021X,
                                             type::sha256PSK, type::sae, type::sha384_8021X};

constexpr Suite wpaSuites[] = {{{type::ieee8021X, enterprise, upper::wpa}}, {{type::psk, psk, upper::wpaPSK}}};

const Suite* findSuite(std::span<const Suite> suites, const Value& suiteType) {
  const auto found = std::ranges::find(suites, suiteType, [](const Suite& suite) { return Value{suite.type}; });
  return found != suites.end() ? &*found : nullptr;
}

bool isSupported(const Suite& suite, const Association& association) {
  const auto isMet = [&](Need need, bool isThere) { return (suite.needs & need) == 0 || isThere; };
  return isMet(needsFT, association.radioHas(Capability::fastTransition)) &&
         isMet(needsSAE, association.radioHas(Capability::sae)) &&
         isMet(needsSHA384, association.radioHas(Capability::gcmp)) &&
         isMet(needsOWE, association.radioHas(Capability::owe)) && isMet(needsMFP, association.isMFPCapable());
}

bool usesFastEnterpriseTransition(const Association& association) {
  const auto* isAllowed = association.network.find("FAST_ENTERPRISE_NETWORK_SUPPORTED_DEVICE");
  return association.radioHas(Capability::fastTransition) &&
         association.radioHas(Capability::fastEnterpriseTransition) && (isAllowed == nullptr || isTrue(*isAllowed)) &&
         isTrue(association.network["FAST_ENTERPRISE_NETWORK"]["FT_STATE"]);
}

/// A network with fast enterprise transition advertises the plain suites and still takes fast transitions.
void useFastTransition(KeyManagement& suite) {
  if (suite.type == type::ieee8021X) suite.authUpper = upper::ft8021X;
  if (suite.type == type::psk) suite.authUpper = upper::ftPSK;
}

KeyManagementChoice chooseOverride(const Value& suiteType, const Association& association) {
  const auto* suite = findSuite(rsnSuites, suiteType);
  if (suite == nullptr || std::ranges::count(overridableTypes, suite->type) == 0) return {kM11ParamErr};
  if (suite->family == sae && !isSupported(*suite, association)) {
    logger.logError("{}: AUTH override set to WPA3 SAE but SAE is not supported", joinFunctionName);
    return {kM11NotSupportedErr};
  }
  if (suite->family == psk) return {0, *suite, *suite};
  return {0, *suite};
}

KeyManagementChoice chooseStrongest(const Association& association) {
  auto offered = association.network["RSN_IE"]["IE_KEY_RSN_AUTHSELS"].as<Array>();
  if (!offered) return {kM11ParamErr};
  if (offered->empty()) offered->emplace_back(rawValue(type::ieee8021X));

  const Suite* strongest = nullptr;
  std::optional<KeyManagement> pskFallback;
  for (const auto& suiteType : *offered) {
    const auto* suite = findSuite(rsnSuites, suiteType);
    if (suite == nullptr || !isSupported(*suite, association)) continue;
    if (suite->family == psk) pskFallback = *suite;
    if (strongest == nullptr || suite < strongest) strongest = suite;
  }
  if (strongest == nullptr) return {kM11ParamErr};
  return {0, *strongest, pskFallback};
}

}  // namespace

KeyManagementChoice chooseForRSN(const Association& association) {
  const auto* wanted = association.network.find("AUTH_SEL_OVERRIDE");
  auto choice = wanted != nullptr ? chooseOverride(*wanted, association) : chooseStrongest(association);
  if (usesFastEnterpriseTransition(association)) {
    useFastTransition(choice.chosen);
    if (wanted == nullptr && choice.pskFallback) useFastTransition(*choice.pskFallback);
  }
  return choice;
}

KeyManagementChoice chooseForWPA(const Association& association) {
  const auto* wanted = association.network.find("AUTH_SEL_OVERRIDE");
  const auto candidates = wanted != nullptr
                              ? Array{*wanted}
                              : association.network["WPA_IE"]["IE_KEY_WPA_AUTHSELS"].as<Array>().value_or(Array{});
  for (const auto& suiteType : candidates) {
    if (const auto* suite = findSuite(wpaSuites, suiteType)) return {0, *suite};
  }
  return {kM11ParamErr};
}

}  // namespace wlanctl
