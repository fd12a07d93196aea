#pragma once

#include "radiostatd/Recovery/Verdicts.h"

namespace radiostatd {

/// The DNS servers of the Wi-Fi service and the interface's own networks, as the system's configuration has them. A
/// text is empty where there is none.
struct DNSConfiguration {
  static DNSConfiguration current();

  /// Counts the servers by kind into `statistics`, a "RSTTELEMRSSDS". Gives false unless one has a usable address.
  bool summarize(Message& statistics) const;

  DnsServerConfigType type = DnsServerConfigType::kDnsServerConfigTypeAutomatic;
  std::vector<std::string> servers;
  std::string ipv4Address;
  std::string subnetMask;
  std::string ipv6Address;
  std::uint32_t prefixLength = 0;
};

}  // namespace radiostatd
