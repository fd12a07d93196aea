#pragma once

#include "PeerFabric/Bytes/BitSet.h"

/// The value types that are specific to one preference.
namespace peerlink::PreferenceDefaults {

BOOST_DEFINE_ENUM_CLASS(InternetSharingOptions, off, debug, policyBased)

/// Work that the driver leaves to the daemon. The driver receives the whole word, including bits without a name.
enum class UserspaceP2POption : std::uint64_t {
  localeManager = 0x01,
  infraManager = 0x02,
  rawEventPayload = 0x04,
  fennelToWiFiAwareMigration = 0x08,
  keepAliveTermination = 0x10,
  infraRealTimePacketThreshold = 0x20,
};

inline constexpr Case<UserspaceP2POption> userspaceP2POptionCases[] = {
    {UserspaceP2POption::localeManager, "Locale Manager"},
    {UserspaceP2POption::infraManager, "Infra Manager"},
    {UserspaceP2POption::rawEventPayload, "Raw Event Payload"},
    {UserspaceP2POption::fennelToWiFiAwareMigration, "Fennel To WiFi-Aware Migration"},
    {UserspaceP2POption::keepAliveTermination, "Keep Alive Termination"},
    {UserspaceP2POption::infraRealTimePacketThreshold, "Infra Real Time Packet Threshold"},
};
constexpr auto& cases(UserspaceP2POption) { return userspaceP2POptionCases; }

struct EnableUserspaceP2POptions : BitSet<UserspaceP2POption> {
  using enum UserspaceP2POption;
  using BitSet::BitSet;

  /// "33 (Locale Manager, Infra Real Time Packet Threshold)", "64 (All Disabled)"
  std::string description() const {
    const bool hasNames =
        std::ranges::any_of(userspaceP2POptionCases, [&](auto known) { return contains(known.value); });
    return fmt::format("{} ({})", rawValue, hasNames ? BitSet::description() : "All Disabled");
  }
};

}  // namespace peerlink::PreferenceDefaults
