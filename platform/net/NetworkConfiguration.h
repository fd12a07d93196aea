#pragma once

#include "platform/settings/SettingsStore.h"

namespace platform::net {

/// A session with the machine's stored network configuration: services, each of which says how an interface gets its
/// addresses, and sets of them, of which one is in force. It works on a copy, and what it does not commit dies with it.
class NetworkConfiguration {
 public:
  static constexpr auto identifier = "morvanesys.network";  ///< Of its settings store, in the state directory.
  static constexpr auto ipv4 = "IPv4";
  static constexpr auto ipv6 = "IPv6";
  static constexpr auto configMethod = "ConfigMethod";

  struct Service {
    std::vector<std::string> interfaces;  ///< Its own, then those that this is layered on. Never empty.
    Dictionary protocols;                 ///< The settings of each, under `ipv4` or `ipv6`.
  };

  /// One that has never been stored has an empty current set.
  NetworkConfiguration();

  /// Waits until no other session is changing it, then reads it anew. The lock lasts as long as the session.
  bool lock();
  bool commit();
  bool apply();
  /// Why the last of those failed.
  std::string_view errorText() const { return errorText_; }

  /// Gives the current set a service for the interface, unless it has one. False when there is no current set.
  bool establishDefaultService(const std::string& interfaceName);
  /// Null unless the interface lies at the bottom of a service of the current set.
  Dictionary* interfaceSettings(const std::string& interfaceName);

  std::map<std::string, Service> services;               ///< By identifier.
  std::map<std::string, std::vector<std::string>> sets;  ///< The identifiers of their services, by name.
  std::string currentSet;

 private:
  void read();
  bool succeeds(bool hasSucceeded, std::string_view errorText);
  bool isInCurrentSet(const std::string& interfaceName) const;

  SettingsStore store_{identifier, stateDirectory()};
  Files::Token lock_;
  std::map<std::string, Dictionary> interfaceSettings_;
  std::string_view errorText_;
};

}  // namespace platform::net
