/*
 * Reads the Wi-Fi service's DNS servers and the interface's own addresses, then judges the servers
 * by their text. current() takes a snapshot from the system configuration; summarize() works on
 * that snapshot alone, so it can also run on values filled in by hand. Each server goes to the
 * IPv4 or the IPv6 classifier, which compares its network with the interface's own where the
 * address alone does not settle the matter. The results become counts in the message and one
 * verdict on whether the list is usable.
 */
#include "radiostatd/Probes/DNSConfiguration.h"

#include <algorithm>

#include <fmt/ranges.h>

#include "frameworks/sigbase/ConfigurationStore.h"
#include "frameworks/sigbase/SgbInterface.h"
#include "platform/net/AddressText.h"

namespace radiostatd {
namespace {

namespace store = sigbase::configurationStore;
using IPv6Octets = std::array<std::uint8_t, 16>;

/// A server is local when it is this machine or lies on the interface's own network.
struct ServerKind {
  // Stays false for text that is no address, for the unspecified address and for IPv4 broadcast.
  bool isUsable = false;
  bool isLocal = false;
};

Array listIn(const std::optional<Dictionary>& entity, const char* property) {
  return entity ? (*entity)[property].as<Array>().value_or(Array{}) : Array{};
}

template <class T>
T firstOf(const std::vector<T>& list) {
  return list.empty() ? T{} : list.front();
}

ServerKind classifyIPv4(const std::string& server, const DNSConfiguration& configuration) {
  constexpr std::uint32_t broadcast = 0xFFFFFFFF;
  if (server.starts_with("127.") || server.starts_with("169.254.")) return {.isUsable = true, .isLocal = true};
  const auto address = parseIPv4Address(server);
  if (!address) return {};
  const auto own = parseIPv4Address(configuration.ipv4Address);
  // A missing mask becomes 0. Every address ANDed with 0 gives 0, so the mask != 0 test below
  // keeps all servers from looking local.
  const auto mask = parseIPv4Address(configuration.subnetMask).value_or(0);
  logger.log("DNS-config: IPv4 DNS address:{:08x}", *address);
  logger.log("DNS-config: IPv4 DNS network:{:08x}", *address & mask);
  return {.isUsable = *address != 0 && *address != broadcast,
          .isLocal = own && mask != 0 && (*address & mask) == (*own & mask)};
}

/// Without a prefix length, all bits count.
IPv6Octets networkOf(IPv6Octets address, std::uint32_t prefixLength) {
  if (prefixLength == 0) return address;
  // Clears the bits after the prefix, counted from the highest bit of the first octet. For a
  // prefix of 60, clearing starts at octet 7 with 0x08, so 0x1f there becomes 0x10. A length of
  // 128 or more clears nothing.
  for (std::size_t bit = prefixLength; bit < address.size() * 8; ++bit) {
    address[bit / 8] &= static_cast<std::uint8_t>(~(0x80 >> bit % 8));
  }
  return address;
}

std::string wordsOf(const IPv6Octets& address) {
  const auto word = [&](std::size_t index) { return fmt::join(std::span{address}.subspan(index * 4, 4), ""); };
  return fmt::format("{:02x} {:02x} {:02x} {:02x}", word(0), word(1), word(2), word(3));
}

ServerKind classifyIPv6(const std::string& server, const DNSConfiguration& configuration) {
  constexpr IPv6Octets unspecified{};
  constexpr IPv6Octets loopback{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1};
  const auto address = parseIPv6Address(server);
  if (!address || address == unspecified) return {};
  // Nine bits cover both ranges: the second octet keeps its top bit, so 0x80 and 0xc0 both become
  // 0x80, while 0x7f becomes 0 and fails.
  const bool isLinkOrSiteLocal = networkOf(*address, 9) == IPv6Octets{0xFE, 0x80};  // fe80::/10 and fec0::/10
  const auto own = parseIPv6Address(configuration.ipv6Address);
  const auto prefix = configuration.prefixLength;
  logger.log("DNS-config: IPv6 DNS address:{}", wordsOf(*address));
  logger.log("DNS-config: IPv6 DNS network:{}", wordsOf(networkOf(*address, prefix)));
  return {.isUsable = true,
          .isLocal = isLinkOrSiteLocal || address == loopback ||
                     (own && networkOf(*address, prefix) == networkOf(*own, prefix))};
}

void logInterfaceNetworks(const DNSConfiguration& configuration) {
  const auto mask = parseIPv4Address(configuration.subnetMask), ipv4 = parseIPv4Address(configuration.ipv4Address);
  for (const auto& [name, value] : {std::pair{"subnet", mask}, {"Address", ipv4}}) {
    if (value) {
      logger.log("DNS-config: interface IPv4 {}: {:08x}", name, *value);
    } else {
      logger.logError("DNS-config: interface IPv4 {}: invalid conversion logic", name);
    }
  }
  logger.log("DNS-config: interface IPv4 Network: {:08x}", ipv4.value_or(0) & mask.value_or(0));
  logger.log("DNS-config: interface IPv6 prefix length: {}", configuration.prefixLength);
  const auto ipv6 = parseIPv6Address(configuration.ipv6Address);
  if (!ipv6) return logger.logError("DNS-config: No IPv6 address found");
  logger.log("DNS-config: interface IPv6 Address:{}", wordsOf(*ipv6));
  logger.log("DNS-config: interface IPv6 Network: {}", wordsOf(networkOf(*ipv6, configuration.prefixLength)));
}

}  // namespace

DNSConfiguration DNSConfiguration::current() {
  using enum store::Domain;
  using enum store::Entity;
  const sigbase::SgbInterface interface;
  const auto service = interface.networkServiceID();
  // Without a service there is nothing to look up; the result has no servers, and summarize()
  // gives false for it.
  if (!service) return {};
  const auto entity = [&](store::Domain domain, store::Entity kind) { return store::copy(domain, *service, kind); };

  DNSConfiguration configuration{
      .ipv4Address = firstOf(interface.IPv4Addresses()),
      .subnetMask = firstOf(listIn(entity(state, ipv4), store::subnetMasks)).as<std::string>().value_or(""),
      .ipv6Address = firstOf(interface.IPv6Addresses()),
      .prefixLength = firstOf(listIn(entity(state, ipv6), store::prefixLengths)).number<std::uint32_t>().value_or(0)};

  const auto custom = entity(setup, dns);
  // The presence of the entity in the setup domain decides the type, even if it lists no servers
  // and the addresses come from a fallback below.
  if (custom) configuration.type = DnsServerConfigType::kDnsServerConfigTypeManual;
  auto servers = listIn(custom, store::serverAddresses);
  // The first source with a non-empty list wins; lists are not merged.
  if (servers.empty()) servers = listIn(entity(state, dns), store::serverAddresses);
  if (servers.empty()) servers = listIn(entity(setup, ipv4), store::serverAddresses);
  for (const auto& server : servers) configuration.servers.push_back(server.as<std::string>().value_or(""));
  return configuration;
}

bool DNSConfiguration::summarize(Message& statistics) const {
  logInterfaceNetworks(*this);
  logger.log("DNS-config: dnsServers: {}", fmt::to_string(fmt::join(servers, ", ")));
  std::size_t ipv4Servers = 0, localServers = 0;
  bool isValid = false;
  for (const auto& server : servers) {
    // A dot picks the IPv4 rules before the text is parsed, so a host name such as dns.example
    // counts as an IPv4 server, though an unusable one.
    const bool isIPv4 = server.find('.') != std::string::npos;
    const auto kind = isIPv4 ? classifyIPv4(server, *this) : classifyIPv6(server, *this);
    ipv4Servers += isIPv4;
    localServers += kind.isLocal;
    isValid |= kind.isUsable;
  }

  const auto total = servers.size();
  statistics.set("RSTTELEMRSSDS_configType", type);
  statistics.set("RSTTELEMRSSDS_totalDnsServers", total);
  statistics.set("RSTTELEMRSSDS_numIpv4DnsServers", ipv4Servers);
  // Taken by subtraction, so the two kinds add up to the total; likewise an unusable server that
  // is not local counts as remote.
  statistics.set("RSTTELEMRSSDS_numIpv6DnsServers", total - ipv4Servers);
  statistics.set("RSTTELEMRSSDS_numLocalDnsServers", localServers);
  statistics.set("RSTTELEMRSSDS_numRemoteDnsServers", total - localServers);
  logger.log(
      "DNS-config: validDNSConfig:{} totalDnsServers:{} numv4DnsServers:{} numv6DnsServers:{} "
      "numLocalDnsServers:{} numRemoteDnsServers:{}",
      isValid ? "YES" : "NO", total, ipv4Servers, total - ipv4Servers, localServers, total - localServers);
  return isValid;
}

}  // namespace radiostatd
