#pragma once

#include "frameworks/wavekit/Credentials.h"
#include "frameworks/wavekit/RdDisplayedScanResult.h"
#include "platform/value/ErrorObject.h"

/// The values that the user's agent and its UI clients exchange. `UIProxyMsgport.h` has the calls.
namespace wavekit {

/// What a menu icon shows: a set of the bits in `uiState`.
using UIStateBits = std::uint32_t;

namespace uiState {
enum : UIStateBits {
  noHardware = 0x2,
  noConfiguration = 0x4,
  off = 0x8,
  notAssociated = 0x10,
  noIP = 0x20,
  noInternet = 0x40,
  autoJoin = 0x80,
  authenticating8021X = 0x100,
  join = 0x200,
  scan = 0x400,
  vidcast = 0x800,
  hostAP = 0x1000,
  monitor = 0x2000,
  ibss = 0x4000,
  oneBar = 0x8000,
  twoBars = 0x10000,
  threeBars = 0x20000,
  fourBars = 0x40000,
  pocketshare = 0x80000,

  anyBars = oneBar | twoBars | threeBars | fourBars,
};
}  // namespace uiState

std::string debugDescription(UIStateBits state);  ///< "no_assoc, join", or "none"

/// Only a program with this entitlement may show the dialogs of its joins itself.
inline constexpr std::string_view joinDelegateEntitlement = "morvanesys.private.wifi-ui.join-delegate";

struct JoinConfiguration {
  static constexpr bool isSecret = true;

  Credentials credentials;
  bool isDelegated = false;  ///< The client shows the dialogs, which needs `joinDelegateEntitlement`.
  bool noUserInteraction = false;
  std::optional<bool> rememberOverride;
};
BOOST_DESCRIBE_STRUCT(JoinConfiguration, (), (credentials, isDelegated, noUserInteraction, rememberOverride))

/// The question for a network's password.
struct JoinPrompt {
  static constexpr bool isSecret = true;

  RdDisplayedScanResult scanResult;
  std::optional<platform::ErrorObject> previousError;  ///< Its text is technical, and not for the user.
  std::optional<Password> previousPassword;            ///< It is there if this password was refused.
  bool supportsWiFiPasswordSharing = false;
  bool remember = false;
};
BOOST_DESCRIBE_STRUCT(JoinPrompt, (),
                      (scanResult, previousError, previousPassword, supportsWiFiPasswordSharing, remember))

/// Each kind of problem with a network is one bit.
enum class IssueType : std::uint32_t {
  none = 0,
  noInternet = 1,
  wepSecurity = 2,
  wpaSecurity = 4,
  noSecurity = 8,
  rates80211b = 16,
  commonNetworkName = 32,
  hiddenNetwork = 64,
};

struct RdRecommendationItem {
  std::string title;
  std::string description;
  std::string recommendation;
  std::optional<std::string> externalLink;
  IssueType issueType = IssueType::none;

  bool operator==(const RdRecommendationItem&) const = default;
};
BOOST_DESCRIBE_STRUCT(RdRecommendationItem, (), (title, description, recommendation, externalLink, issueType))

using RecommendationItems = std::vector<RdRecommendationItem>;

}  // namespace wavekit
