#include "frameworks/sigbase/ConfigurationStore.h"

#include "frameworks/sigbase/SgbInterface.h"
#include "platform/net/NetworkConfiguration.h"
#include "platform/radioport/JoinedNetwork.h"
#include "platform/radioport/RadioPort.h"

namespace sigbase::configurationStore {
namespace {

using platform::Array, platform::Dictionary, platform::net::NetworkConfiguration;

std::optional<Dictionary> setupOf(const std::string& serviceID, Entity entity) {
  const auto* protocol = entity == Entity::ipv4   ? NetworkConfiguration::ipv4
                         : entity == Entity::ipv6 ? NetworkConfiguration::ipv6
                                                  : "DNS";
  return NetworkConfiguration{}.services[serviceID].protocols[protocol].as<Dictionary>();
}

std::optional<Dictionary> stateOf(const std::string& serviceID, Entity entity) {
  namespace lease = platform::radioport::lease;
  const auto network = platform::radioport::RadioPort::current().joinedNetwork();
  if (!network || !network->hasAddresses || serviceID != SgbInterface{}.networkServiceID()) return std::nullopt;
  if (entity == Entity::ipv4) return Dictionary{{subnetMasks, Array{lease::subnetMask}}};
  if (entity == Entity::ipv6) return Dictionary{{prefixLengths, Array{lease::prefixLength}}};
  if (network->dnsServers.empty()) return std::nullopt;
  return Dictionary{{serverAddresses, Array(network->dnsServers.begin(), network->dnsServers.end())}};
}

}  // namespace

std::optional<Dictionary> copy(Domain domain, const std::string& serviceID, Entity entity) {
  return domain == Domain::setup ? setupOf(serviceID, entity) : stateOf(serviceID, entity);
}

}  // namespace sigbase::configurationStore
