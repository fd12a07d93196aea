#pragma once

#include <optional>
#include <string>
#include <variant>

#include "platform/base/Bytes.h"
#include "platform/base/Record.h"

namespace platform {

/// An IP address, of 4 or 16 bytes, with a port in decimal text.
struct AddressEndpoint {
  ByteString address;
  std::string port;

  bool operator==(const AddressEndpoint&) const = default;
};
BOOST_DESCRIBE_STRUCT(AddressEndpoint, (), (address, port))

struct HostEndpoint {
  std::string hostName;
  std::string port;

  bool operator==(const HostEndpoint&) const = default;
};
BOOST_DESCRIBE_STRUCT(HostEndpoint, (), (hostName, port))

/// One instance of a service, as DNS-based service discovery (DNS-SD) names it.
struct SonarServiceEndpoint {
  std::string name;
  std::string type;
  std::string domain;

  bool operator==(const SonarServiceEndpoint&) const = default;
};
BOOST_DESCRIBE_STRUCT(SonarServiceEndpoint, (), (name, type, domain))

struct BrowseDescriptor {
  std::string sonarServiceType;
};
BOOST_DESCRIBE_STRUCT(BrowseDescriptor, (), (sonarServiceType))

struct AdvertiseDescriptor {
  std::string sonarServiceType;
  std::string sonarServiceName;
};
BOOST_DESCRIBE_STRUCT(AdvertiseDescriptor, (), (sonarServiceType, sonarServiceName))

/// What one network client wants: to browse for a service, to advertise one, or to connect to an endpoint. The client
/// writes all of it, so an agent must check what it uses.
struct AgentPath {
  std::optional<std::string> account;  ///< The service on whose behalf the client says that it acts.
  std::optional<BrowseDescriptor> browseDescriptor;
  std::optional<AdvertiseDescriptor> advertiseDescriptor;
  std::optional<AddressEndpoint> effectiveLocalEndpoint;  ///< An advertised service listens here.
  std::optional<std::variant<AddressEndpoint, HostEndpoint, SonarServiceEndpoint>> endpoint;
};
BOOST_DESCRIBE_STRUCT(AgentPath, (), (account, browseDescriptor, advertiseDescriptor, effectiveLocalEndpoint, endpoint))

}  // namespace platform
