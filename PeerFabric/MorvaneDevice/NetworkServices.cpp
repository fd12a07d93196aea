/*
 * Edits the machine's stored network services for one interface. Both entry points build a
 * NetworkConfiguration, lock it, change its services or sets in memory, then commit and apply in
 * that order; a step that fails ends the sequence. Enabling or disabling rewrites the IPv4 and
 * IPv6 protocols of a service that contains the interface, while legacy removal only drops service
 * IDs from the sets and leaves the services themselves in place.
 */
#include "PeerFabric/MorvaneDevice/NetworkServices.h"

#include "PeerFabric/Logging/LogCategory.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/net/Stack.h"

namespace peerlink {
namespace {

using platform::net::NetworkConfiguration;

constexpr std::pair<const char*, const char*> automaticMethods[] = {{NetworkConfiguration::ipv4, "DHCP"},
                                                                    {NetworkConfiguration::ipv6, "Automatic"}};

void configure(NetworkConfiguration::Service& service, bool enable) {
  for (const auto& [protocol, method] : automaticMethods) {
    // Copied before the protocol is removed, so that other keys survive: {ConfigMethod: Manual,
    // Router: x} comes back with DHCP and the same Router. A missing protocol starts from an empty
    // dictionary.
    auto settings = service.protocols[protocol].as<platform::Dictionary>().value_or(platform::Dictionary{});
    settings.set(NetworkConfiguration::configMethod, method);
    service.protocols.remove(protocol);
    if (enable) service.protocols.set(protocol, std::move(settings));
  }
}

/// Gives the number of services that it removed.
std::size_t removeFromSets(NetworkConfiguration& configuration, const std::string& interfaceName) {
  std::size_t count = 0;
  for (auto& [name, serviceIDs] : configuration.sets) {
    count += std::erase_if(serviceIDs, [&](const auto& id) {
      const auto service = configuration.services.find(id);
      // Only the first interface counts here, so a service layered as {vlan0, en0} goes for vlan0
      // but stays for en0. An ID without a service stays in its set.
      if (service == configuration.services.end() || service->second.interfaces.front() != interfaceName) return false;
      driverLogger.log("Removing {} from legacy preferences", interfaceName);
      return true;
    });
  }
  return count;
}

}  // namespace

std::optional<std::string> configureInterfaceNetworkService(const std::string& interfaceName, bool enable) {
  if (platform::net::Stack::current().indexForName(interfaceName) == 0) {
    return fmt::format("Failed to create ConfNetwork interface for {} with error No such interface", interfaceName);
  }
  NetworkConfiguration configuration;
  // Reads the error text at the time of the call, so it has to run before another step on the
  // configuration.
  const auto failure = [&](std::string_view step) {
    return fmt::format("Failed to {} with error {}", step, configuration.errorText());
  };
  if (!configuration.lock()) return failure("acquire ConfPreferencesLock");
  if (!configuration.establishDefaultService(interfaceName)) return failure("copy current ConfNetworkSet");

  const auto service = std::ranges::find_if(configuration.services, [&](const auto& entry) {
    return std::ranges::count(entry.second.interfaces, interfaceName) > 0;
  });
  if (service == configuration.services.end()) return "Failed to get ConfNetworkService with error No such service";
  configure(service->second, enable);

  if (!configuration.commit()) return failure("commit ConfPreferences changes");
  if (!configuration.apply()) return failure("apply ConfPreferences changes");
  return std::nullopt;
}

void removeLegacyServices(const std::string& interfaceName) {
  NetworkConfiguration configuration;
  // With nothing to remove, the lock alone is enough and no commit takes place.
  const bool isDone = configuration.lock() && (removeFromSets(configuration, interfaceName) == 0 ||
                                               (configuration.commit() && configuration.apply()));
  if (isDone) return;
  driverLogger.logError("Failed to remove {} from legacy preferences because {}", interfaceName,
                        configuration.errorText());
}

}  // namespace peerlink
