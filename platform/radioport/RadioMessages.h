#pragma once

#include "platform/base/Record.h"
#include "platform/crypto/SecretBytes.h"
#include "platform/drvbus/DriverCodes.h"
#include "platform/net/Layouts.h"
#include "platform/radioport/Role.h"

// These values pass between a process and the machine's radio. No pointer, descriptor or shared memory does.
namespace platform::radioport {

enum class Direction : std::uint8_t { get, set };

/// No request or answer is longer than the data of the large request block.
inline constexpr std::size_t largestRequest = sizeof(drvbus::LargeRequestBlock::data);

/// A numbered request, whether it came in a request block or by ioctl.
struct RequestCall {
  Role role{};
  drvbus::Request number{};
  Direction direction{};
  std::int32_t value = 0;
  crypto::SecretBytes input;  ///< Some records hold keys.
  std::uint32_t outputCapacity = 0;
  std::uint32_t userClient = 0;  ///< Tells the user clients of a process apart. It is 0 for an ioctl.
};
BOOST_DESCRIBE_STRUCT(RequestCall, (), (role, number, direction, value, input, outputCapacity, userClient))

struct RequestResult {
  std::int32_t status = 0;
  std::int32_t value = 0;
  ByteString output;
};
BOOST_DESCRIBE_STRUCT(RequestResult, (), (status, value, output))

struct NetworkInRange {
  ByteString ssid;
  MACAddress bssid{};
};
BOOST_DESCRIBE_STRUCT(NetworkInRange, (), (ssid, bssid))

/// What a supplicant shows in 802.1X: a user's name and password, or an identity in place of a client certificate.
struct EAPCredentials {
  std::string userName;
  crypto::SecretBytes password;
  crypto::SecretBytes identity;
};
BOOST_DESCRIBE_STRUCT(EAPCredentials, (), (userName, password, identity))

/// The outcome of Wi-Fi Protected Setup (WPS).
struct Enrollment {
  std::int32_t status = 0;
  crypto::SecretBytes password;
};
BOOST_DESCRIBE_STRUCT(Enrollment, (), (status, password))

/// The registry entry of the radio as a whole, which is the parent of its interfaces' entries.
struct ControllerEntry {
  std::uint64_t entryID = 0;  ///< It is new at each start of the radio.
  std::string driverClass;    ///< `radiostatd` and the statistics of the radio library look for "Halyard".
  /// The driver's log pipe is a second entry, which comes and goes with the controller.
  std::uint64_t logPipeEntryID = 0;
  ByteString logPipeLegend;
};
BOOST_DESCRIBE_STRUCT(ControllerEntry, (), (entryID, driverClass, logPipeEntryID, logPipeLegend))

/// An interface with all that the network stack knows of it.
struct InterfaceEntry {
  std::uint64_t entryID = 0;  ///< An interface that was removed comes back with a new one.
  Role role{};
  MACAddress macAddress{};
  std::uint16_t flags = 0;
  std::optional<net::IPv4Bytes> ipv4Address;
  std::optional<net::IPv6Bytes> linkLocalAddress;
  std::vector<net::IPv6Bytes> routableAddresses;
  std::vector<MACAddress> multicastAddresses;
  std::vector<std::pair<net::IPv6Bytes, MACAddress>> neighbors;
};
BOOST_DESCRIBE_STRUCT(InterfaceEntry, (),
                      (entryID, role, macAddress, flags, ipv4Address, linkLocalAddress, routableAddresses,
                       multicastAddresses, neighbors))

/// What the driver's user clients offer. A user client is a program's connection to one interface. Without them there
/// are no events, and so no NAN.
struct UserClientSettings {
  bool opensUserClients = false;
  bool prefersUserClient = false;
  bool offersEventPipe = false;
  std::uint32_t eventRingSize = 0;  ///< In bytes, and a multiple of four.
};
BOOST_DESCRIBE_STRUCT(UserClientSettings, (), (opensUserClients, prefersUserClient, offersEventPipe, eventRingSize))

/// All that a process keeps a copy of. An empty table stands for a radio that is away.
struct InterfaceTable {
  std::optional<ControllerEntry> controller;
  std::vector<InterfaceEntry> interfaces;
  UserClientSettings userClients;
};
BOOST_DESCRIBE_STRUCT(InterfaceTable, (), (controller, interfaces, userClients))

}  // namespace platform::radioport
