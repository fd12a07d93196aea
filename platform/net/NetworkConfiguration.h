#pragma once

#include "platform/settings/SettingsStore.h"

namespace platform::net {

/// A session with the machine's stored network configuration. A service says how an interface gets its addresses, a set
/// lists services, and one set is in force. The session works on a copy, so changes are lost without `commit`.
class NetworkConfiguration {
 public:
  static constexpr auto identifier = "morvanesys.network";  ///< It names the store in the state directory.
  static constexpr auto ipv4 = "IPv4";
  static constexpr auto ipv6 = "IPv6";
  static constexpr auto configMethod = "ConfigMethod";

  struct Service {
    std::vector<std::string> interfaces;  ///< Its own comes first, then those below it. Never empty.
    Dictionary protocols;                 ///< The settings of each protocol, under `ipv4` or `ipv6`.
  };

  /// A configuration that has never been stored has an empty current set.
  NetworkConfiguration();

  /// Waits until no other session is changing the configuration, then reads it anew. The lock lasts as long as the
  /// session.
  bool lock();
  bool commit();
  bool apply();
  /// Says why the last `lock`, `commit` or `apply` has failed.
  std::string_view errorText() const { return errorText_; }

  /// Gives the current set a service for the interface, unless it has one. Returns false if there is no current set.
  bool establishDefaultService(const std::string& interfaceName);
  /// Returns null unless the interface is the lowest one of a service in the current set.
  Dictionary* interfaceSettings(const std::string& interfaceName);

  std::map<std::string, Service> services;               ///< By identifier.
  std::map<std::string, std::vector<std::string>> sets;  ///< The identifiers of their services, by name.
  std::string currentSet;

 private:
  void read();
  bool succeeds(bool hasSucceeded, std::string_view errorText);
  bool isInCurrentSet(const std::string& interfaceName) const;

  SettingsStore store_{identifier, machineStateDirectory()};
  Files::Token lock_;
  std::map<std::string, Dictionary> interfaceSettings_;
  std::string_view errorText_;
};

}  // namespace platform::net
