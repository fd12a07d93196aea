#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Join/Passwords.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"

namespace wlanctl {

using drvbus::Capability, drvbus::LowerAuthentication;
namespace upperAuthentication = drvbus::upperAuthentication;

using AssociationRecord = drvbus::morvane80211_assoc_data;

/// How a join signs its log lines.
inline constexpr std::string_view joinFunctionName = "Morvane80211Associate2";

/// One join: the caller's arguments and the record that is being made of them. It lives on the caller's stack.
struct Association {
  Handle& handle;
  const Dictionary& network;
  std::optional<std::string_view> password;
  SecretRecord<AssociationRecord> record{};

  bool radioHas(Capability capability) const { return hasCapability(handle.binding()->capabilities, capability); }
  bool radioProtectsManagementFrames() const {
    return radioHas(Capability::mfp) || radioHas(Capability::mfpAlternative);
  }

  /// Whether the protection of management frames is to be had with this network, and whether it must be.
  bool isMFPCapable() const;
  bool isMFPRequired() const;
  /// The station insists on it by itself, for a network that advertises bit 12 of the RSN capabilities.
  bool insistsOnMFP() const;

  /// Sends the record; 0 or an error number.
  std::int32_t send();
  /// Polls until the driver tells the outcome, or for 10 seconds.
  std::int32_t waitForJoinResult() const;
  /// Both.
  std::int32_t attempt();
};

/// A switch in a network's dictionary may be a Boolean or a number.
inline bool isTrue(const Value& value) { return value == true || value.number<std::int32_t>().value_or(0) != 0; }

/// Whether an array of cipher or key-management suite types holds `type`.
bool listsSuite(const Value& suites, std::int32_t type);

}  // namespace wlanctl
