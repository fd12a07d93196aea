#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Join/Passwords.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"

namespace wlanctl {

using drvbus::Capability, drvbus::LowerAuthentication;
namespace upperAuthentication = drvbus::upperAuthentication;

using AssociationRecord = drvbus::morvane80211_assoc_data;

/// The log lines of a join begin with this name.
inline constexpr std::string_view joinFunctionName = "Morvane80211Associate2";

/// One join: the caller's arguments and the association record being built from them. It lives on the caller's stack.
struct Association {
  const Handle& handle;
  const Dictionary& network;
  std::optional<std::string_view> password;
  SecretRecord<AssociationRecord> record{};
  /// The handle may be closed or bound again meanwhile, and the join still ends as it says.
  std::shared_ptr<const Binding> binding = handle.binding();

  bool radioHas(Capability capability) const { return hasCapability(binding->capabilities, capability); }
  bool radioProtectsManagementFrames() const {
    return radioHas(Capability::mfp) || radioHas(Capability::mfpAlternative);
  }

  /// These tell whether management frame protection (MFP) can be used with this network, and whether the network
  /// requires it.
  bool isMFPCapable() const;
  bool isMFPRequired() const;
  /// A radio that can require MFP does so on its own for a network that offers protected block acknowledgements.
  bool insistsOnMFP() const;

  /// Sends the record and waits for the outcome, for at most 10 seconds. A join that has failed does not go on. A
  /// record without security is refused if the caller has given a password or a key management: the network only bears
  /// the name of the one that the caller means.
  std::int32_t attempt();
};

/// A switch in a network's dictionary may be a Boolean or a number.
inline bool isTrue(const Value& value) { return value == true || value.number<std::int32_t>().value_or(0) != 0; }

/// Tells whether an array of cipher or key-management suite types holds `type`.
bool listsSuite(const Value& suites, std::int32_t type);

}  // namespace wlanctl
