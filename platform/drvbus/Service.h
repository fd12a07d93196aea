#pragma once

#include <map>
#include <optional>
#include <string>
#include <variant>

#include "platform/drvbus/Connection.h"

namespace platform::drvbus {

namespace keys {
inline constexpr std::string_view interfaceName = "DrvInterfaceName";
inline constexpr std::string_view macAddress = "DrvMACAddress";
inline constexpr std::string_view interfaceRole = "WlanCtlInterfaceRole";
inline constexpr std::string_view virtualInterfaceRole = "WlanCtlVirtualInterfaceRole";
inline constexpr std::string_view driverClass = "DrvClass";
inline constexpr std::string_view userClass = "DrvUserClass";
inline constexpr std::string_view countertapLegend = "CountertapLegend";
/// The registry entry id: eight bytes, little-endian. It is the same in all processes of the machine and new at each
/// start of the driver. A chip reset keeps it.
inline constexpr std::string_view entryID = "DrvRegistryEntryID";
}  // namespace keys

/// The values of the two role properties.
namespace roles {
inline constexpr std::string_view infrastructure = "Infrastructure";
inline constexpr std::string_view fennel = "Quillnet";
inline constexpr std::string_view nanDiscovery = "WiFi-Aware Discovery";
inline constexpr std::string_view nanDiscoveryAndData = "WiFi-Aware Discovery+Data";
inline constexpr std::string_view nanData = "WiFi-Aware Data";
inline constexpr std::string_view lowLatency = "LowLatency";
inline constexpr std::string_view softAP = "SoftAP";
}  // namespace roles

namespace classes {
inline constexpr std::string_view controller = "WlanCtlController";
inline constexpr std::string_view interface = "WlanCtlInterface";
inline constexpr std::string_view userService = "DrvUserService";
}  // namespace classes

/// One entry of the driver registry. Copies are the same entry and keep it alive; its properties never change and
/// stay readable after it has terminated. A property of another type than the one asked for counts as missing.
class Service {
 public:
  using Property = std::variant<std::string, ByteString>;

  /// What a driver publishes.
  struct Description {
    std::string_view className;
    std::map<std::string_view, Property> properties;  ///< The keys are constants.
    std::shared_ptr<const Description> parent;
    /// Returns 0 and fills the connection, or returns a status. It is empty for a service without user clients.
    std::function<std::int32_t(ConnectionType, Connection&)> open;
  };

  /// Names the service across a C interface (see `Registry::service`). It holds only in this process and is never 0.
  std::uint32_t id() const { return id_; }
  /// Returns the number in `keys::entryID`, or 0 without that property.
  std::uint64_t entryID() const;
  std::string_view className() const { return description_->className; }

  bool hasProperty(std::string_view key) const { return description_->properties.contains(key); }
  std::optional<std::string> stringProperty(std::string_view key) const;
  std::optional<ByteString> dataProperty(std::string_view key) const;
  /// Returns the service's own property, or else that of the nearest parent that has it.
  std::optional<std::string> inheritedStringProperty(std::string_view key) const;

  /// Returns 0 and fills `connection`, or returns one of `kernel`.
  std::int32_t open(ConnectionType type, Connection& connection) const;

  bool operator==(const Service&) const = default;

 private:
  friend class Registry;
  Service(std::uint32_t id, std::shared_ptr<const Description> description)
      : id_{id}, description_{std::move(description)} {}

  std::uint32_t id_;
  std::shared_ptr<const Description> description_;
};

}  // namespace platform::drvbus
