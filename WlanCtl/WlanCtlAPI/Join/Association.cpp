#include "WlanCtl/WlanCtlAPI/Join/Association.h"

#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "WlanCtl/WlanCtlAPI/Status/AssociationResult.h"
#include "platform/queue/Condition.h"

namespace wlanctl {
namespace {

constexpr auto pollInterval = 20ms;
constexpr auto joinTimeout = 10s;
constexpr auto longestBusyWait = 1s;

const Value& rsnCapabilities(const Dictionary& network) { return network["RSN_IE"]["IE_KEY_RSN_CAPS"]; }

std::int32_t waitForJoinResult(const Handle& handle, const Binding& binding) {
  for (const auto deadline = now() + joinTimeout; now() < deadline;) {
    platform::sleepFor(pollInterval);
    const auto reply = transact(handle, binding, Direction::get, Request::associateResult);
    if (reply.error == errors::busy) continue;  // This says nothing about the join, which may well succeed.
    if (reply.error != 0) return reply.error;
    if (reply.value != rawValue(drvbus::AssociationResult::pending)) return errorForAssociateResult(reply.value);
  }
  return kM11TimeoutErr;
}

/// Without this the driver would keep trying, and might join after all. It may be busy for a moment.
void giveUp(const Handle& handle, const Binding& binding) {
  const auto deadline = now() + longestBusyWait;
  while (transact(handle, binding, Direction::set, Request::disassociate).error == errors::busy && now() < deadline)
    platform::sleepFor(pollInterval);
}

}  // namespace

bool Association::isMFPCapable() const {
  return radioProtectsManagementFrames() && isTrue(rsnCapabilities(network)["MFP_CAPABLE"]);
}

bool Association::isMFPRequired() const {
  return radioProtectsManagementFrames() && isTrue(rsnCapabilities(network)["MFP_REQUIRED"]);
}

bool Association::insistsOnMFP() const {
  constexpr std::uint16_t protectedBlockAckCapable = 0x1000;  // This is the PBAC bit of the RSN capabilities.
  const auto capabilities = fieldNumber<std::uint16_t>(rsnCapabilities(network)["RSN_CAPABILITIES"]).value_or(0);
  return radioHas(Capability::mfpRequired) && (capabilities & protectedBlockAckCapable) != 0;
}

std::int32_t Association::attempt() {
  const bool isOpen = record.auth_upper == upperAuthentication::none && record.key.key_len == 0;
  if (isOpen && (!password.value_or("").empty() || network.contains("AUTH_SEL_OVERRIDE"))) return kM11ParamErr;

  if (const auto error = transact(handle, *binding, Direction::set, Request::associate, record.bytes()).error)
    return error;
  const auto outcome = waitForJoinResult(handle, *binding);
  if (outcome != 0) giveUp(handle, *binding);
  return outcome;
}

bool listsSuite(const Value& suites, std::int32_t type) {
  return std::ranges::count(entriesOf(suites), Value{type}) != 0;
}

}  // namespace wlanctl
