#pragma once

#include <functional>

#include "platform/files/Files.h"
#include "platform/value/Value.h"

/// The client of the network diagnostics framework. No diagnostics service stands behind it: the virtual infrastructure
/// link carries no packets, so each test is answered from the condition of the network that the radio has joined.
namespace tracewise {

/// Each case names the keys of its configuration and of its result's `info`.
enum class TestID {
  lanPing = 3,               ///< Takes a probe context. Gives one ping result under `keys::pingResult`.
  wanPing = 6,               ///< Takes a probe context with an address. Gives a list under `keys::pingResults`.
  resolveCaptiveServer = 7,  ///< Gives an address text under `keys::dnsResolution`, or nothing if no server answers.
  // These six take and give nothing. Each fails if the joined network has the weakness that it names.
  noSecurity = 38,
  wepSecurity = 39,
  wpaSecurity = 40,        ///< The network offers nothing better than the first version of WPA.
  only11bRates = 41,       ///< The network has no rate above the 11 Mbit/s of 802.11b.
  commonNetworkName = 42,  ///< The name is one with which many access points leave the factory.
  hiddenNetwork = 43,
  peerDiagnostics = 60,  ///< Gives nothing, since there are no peers.
  collectPeers = 61,     ///< Gives a dictionary under `keys::peerDevicesInfo`, in which all counts are 0.
  startPeerDiscovery = 62,
};

namespace keys {
// A probe context has these entries.
inline constexpr auto pingCount = "PingCount";
inline constexpr auto pingDataLength = "PingDataLength";
inline constexpr auto pingTimeout = "PingTimeout";            ///< In seconds.
inline constexpr auto pingTrafficClass = "PingTrafficClass";  ///< One of `trafficClasses`.
inline constexpr auto ipAddress = "IPAddress";
// A result's `info` has one of these.
inline constexpr auto pingResult = "PingResult";
inline constexpr auto pingResults = "PingResults";
inline constexpr auto dnsResolution = "DNSResolution";
inline constexpr auto peerDevicesInfo = "PeerDevicesInfo";
// A ping result is a dictionary of these.
inline constexpr auto count = "count";            ///< The number of pings sent.
inline constexpr auto packetLoss = "packetLoss";  ///< The percentage lost, as a double.
// The information on peers has these.
inline constexpr auto timestamp = "Timestamp";  ///< A `Date`.
inline constexpr auto handwareDevices = "numberOfHandwareDevices";
inline constexpr auto deskwareDevices = "numberOfDeskwareDevices";
inline constexpr auto loungewareDevices = "numberOfLoungewareDevices";
inline constexpr auto wristwareDevices = "numberOfWristwareDevices";
}  // namespace keys

/// The traffic classes of sockets that select the four access categories.
namespace trafficClasses {
inline constexpr int bestEffort = 0, background = 200, video = 700, voice = 800;
}

struct TqDiagnosticsTestRequest {
  TestID testID{};
  platform::Dictionary configuration;
};

struct TqDiagnosticsTestResult {
  TestID testID{};
  bool passed = false;
  platform::Dictionary info;
};

enum class LogItemID {
  wifiReport = 54,  ///< The system's version, the joined network with its test results, and the debug configuration.
};

struct TqLogItemRequest {
  LogItemID itemID{};
};

struct TqCollectionConfiguration {
  bool compress = false;
};

/// The level is only stored, for the calling user, and shown in the Wi-Fi report. It does not change what any program
/// logs, which MORVANE_LOG decides.
enum class DebugLevel { off = -1, unset = 0, on = 1 };

struct TqDebugConfiguration {
  DebugLevel wifi = DebugLevel::unset;
  int deepwatchProfile = 0;  ///< It is 1 while the Deepwatch diagnostic profile is installed.
};

/// Any thread may call. Answers still come after the client has gone.
class TqClient {
 public:
  /// With an error there are no results.
  using Reply = std::function<void(std::optional<platform::ErrorObject>, std::vector<TqDiagnosticsTestResult>)>;
  /// There is either an error or a file.
  using CollectionReply =
      platform::UniqueFunction<void(std::optional<platform::ErrorObject>, std::optional<platform::Path>)>;

  /// Runs the tests side by side and calls `reply` once, on a queue of the framework, with a result for each request in
  /// the same order. A ping that is lost delays the answer by its timeout. Pings and tests of weaknesses fail with an
  /// error while the radio has joined no network, and so does a test that the framework does not know.
  void runDiagnostics(std::vector<TqDiagnosticsTestRequest> requests, Reply reply) const;

  /// Collects the items into one JSON file, which holds no secret, and calls `reply` once, on a queue of the framework.
  /// The file lies in a private folder of the user until the next collection.
  void collectLogs(std::vector<TqLogItemRequest> requests, TqCollectionConfiguration configuration,
                   CollectionReply reply) const;

  /// Returns this device's configuration. The Deepwatch profile is the answer to the device query "DeepwatchProfile".
  TqDebugConfiguration queryDebugConfiguration() const;
  /// Stores the Wi-Fi level, unless it is `unset`.
  std::optional<platform::ErrorObject> setDebugConfiguration(const TqDebugConfiguration& configuration) const;
};

}  // namespace tracewise
