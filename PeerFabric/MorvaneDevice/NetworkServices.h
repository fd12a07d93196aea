#pragma once

#include <optional>
#include <string>

// The daemon's two changes to the machine's network configuration. Both wait for its lock.
namespace peerlink {

/// Makes the interface get its IPv4 address by DHCP and its IPv6 addresses by itself, or takes both protocols away.
/// Gives what went wrong, if anything did.
[[nodiscard]] std::optional<std::string> configureInterfaceNetworkService(const std::string& interfaceName,
                                                                          bool enable);

/// Takes the services that older configurations had for the interface out of every set. Failures are logged.
void removeLegacyServices(const std::string& interfaceName);

}  // namespace peerlink
