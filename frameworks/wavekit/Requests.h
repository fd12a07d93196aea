#pragma once

#include "frameworks/wavekit/Credentials.h"
#include "frameworks/wavekit/RdNetworkProfile.h"
#include "platform/queue/Time.h"

/// What a client asks of the radio daemon, and what the daemon tells and asks its user agent.
namespace wavekit {

/// An active scan. The daemon makes one at a time, which also answers all waiting requests that ask for no more.
struct ScanRequest {
  std::optional<RdChannel> channel;  ///< Without it, all channels are scanned.
  std::vector<SSID> ssids;           ///< The scan also asks for these names, which finds hidden networks.

  bool operator==(const ScanRequest&) const = default;
};
BOOST_DESCRIBE_STRUCT(ScanRequest, (), (channel, ssids))

/// Selects networks from the scan cache.
struct CacheQuery {
  std::optional<RdChannel> channel;
  platform::TimeInterval maxAge = platform::TimeInterval::never();
  std::uint32_t maxMissCount = 1;
  bool isSinceLastWake = false;  ///< Leaves out what was last heard before the machine slept.
};

/// The trigger with which automatic joining is asked for as the display goes dark.
inline constexpr std::uint32_t displaySleepTrigger = 58;

/// The ways to authenticate to a network.
namespace authentication {

/// For an open or personal network.
struct Personal {
  std::optional<Password> password;
};
BOOST_DESCRIBE_STRUCT(Personal, (), (password))

/// For 802.1X with an account that the client holds.
struct Enterprise {
  Credentials account;
};
BOOST_DESCRIBE_STRUCT(Enterprise, (), (account))

/// With the machine's own password or 802.1X account, which the daemon shows to nobody. Errors are in `RdErrorDomain`.
struct System {};
BOOST_DESCRIBE_STRUCT(System, (), ())

/// With the account of the known Passpoint profile for that domain.
struct Passpoint {
  std::string domainName;
};
BOOST_DESCRIBE_STRUCT(Passpoint, (), (domainName))

/// Wi-Fi Protected Setup, by push button if there is no PIN.
struct WPS {
  std::optional<std::string> pin;
};
BOOST_DESCRIBE_STRUCT(WPS, (), (pin))

}  // namespace authentication

using Authentication = std::variant<authentication::Personal, authentication::Enterprise, authentication::System,
                                    authentication::Passpoint, authentication::WPS>;

struct AssociationRequest {
  static constexpr bool isSecret = true;

  RdNetwork network;
  Authentication authentication;
  bool remember = false;  ///< After a success the network is known, and its personal password is the machine's.
  /// Our daemon does not need this hint: it scans by name for any network that it has not just heard, and the radio
  /// tells it whether the joined one is hidden.
  bool isPossiblyHidden = false;
};
BOOST_DESCRIBE_STRUCT(AssociationRequest, (), (network, authentication, remember, isPossiblyHidden))

/// Names one association of one client, or one that the daemon makes by itself.
enum class AssociationID : std::uint64_t {};

/// How to reach a phone's hotspot once it is switched on.
struct HotspotInfo {
  static constexpr bool isSecret = true;

  std::string name;
  Password password;
  std::uint8_t channel = 0;
};
BOOST_DESCRIBE_STRUCT(HotspotInfo, (), (name, password, channel))

/// Our daemon joins no phone's hotspot unasked, so the mode has no effect on it.
enum class AutoHotspotMode : std::uint8_t { unchanged = 0, automatic = 2 };

/// The user's answer to the offer of a hotspot.
struct AutoHotspotResponse {
  bool shouldConnect = false;
  AutoHotspotMode mode = AutoHotspotMode::unchanged;
  std::optional<RdTetherDevice> device;
  std::string interfaceName;
};
BOOST_DESCRIBE_STRUCT(AutoHotspotResponse, (), (shouldConnect, mode, device, interfaceName))

/// Why a known network is added or removed. The daemon does not echo the cloud's own changes back to the agent.
enum class ProfileEvent : std::uint8_t { user = 0, addedInCloud = 3, removedInCloud = 4 };

/// The daemon has associated with an 802.1X network for which only the user has an account.
struct UserMode8021XRequest {
  static constexpr bool isSecret = true;

  std::string interfaceName;
  SSID ssid;
  Credentials credentials;  ///< What is missing here comes from the user's store, or from the user.
  bool disableUserInteraction = false;
  bool remember = false;
};
BOOST_DESCRIBE_STRUCT(UserMode8021XRequest, (), (interfaceName, ssid, credentials, disableUserInteraction, remember))

enum class EventType : std::uint8_t {
  connectionLost,  ///< The daemon has gone. Its state counts as that of a machine without a radio until it is back.
  power,
  ssid,
  bssid,
  link,
  linkQuality,
  mode,
  scanCacheUpdated,
  deviceAvailability,
  virtualInterfaceState,
  interfaceAdded,
  interfaceRemoved,
  autoJoinDidStart,
  autoJoinDidComplete,
  joinDidStart,
  joinDidComplete,
  realTimeModeDidStart,
  realTimeModeDidEnd,
  preferences,  ///< The configuration or the known networks have changed.
  supplicantState,
  reachability,
  ipStatus,
  networkService,
};

/// Says what has changed. The client's copy of the daemon's state already shows the change.
struct Event {
  EventType type{};
  bool isAutoJoin = false;  ///< For `joinDidComplete`.
};
BOOST_DESCRIBE_STRUCT(Event, (), (type, isAutoJoin))

}  // namespace wavekit
