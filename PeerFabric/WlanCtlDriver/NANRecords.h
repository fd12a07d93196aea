#pragma once

#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "platform/crypto/SecretBytes.h"
#include "platform/drvbus/NANRequestRecords.h"

namespace peerlink {

// The larger records of the NAN requests, from and to the daemon's values.

/// Holds a record that will contain a key. The record starts as zeros and is wiped on destruction.
template <platform::Secret Record>
struct Wiped {
  Record record{};

  Wiped() = default;
  Wiped(const Wiped&) = delete;
  ~Wiped() { platform::crypto::wipe(platform::mutableBytesOf(record)); }
};

/// The attributes of its information that a service sends in discovery frames. A service with further service discovery
/// or pairing sends its standard attributes later, in a follow-up.
NANGenericServiceProtocol::AttributeFilter announcedAttributes(const NANPublish::Configuration& publish);
NANGenericServiceProtocol::AttributeFilter announcedAttributes(const NANSubscribe::Configuration& subscribe);

/// An unknown period reads as `zero`.
NANAwakeDWInterval awakeIntervalOf(std::uint8_t period);

// Each `fill` expects a record of zeros.
void fill(platform::drvbus::morvane80211_nan_publish_data& record, const NANPublish::Configuration& publish);
void fill(platform::drvbus::morvane80211_nan_dp_request& record, const NANDatapath::Configuration& request);
void fill(platform::drvbus::morvane80211_nan_dp_response& record, const NANDatapath::ResponseConfiguration& response);

platform::drvbus::morvane80211_nan_subscribe_data subscribeRecord(const NANSubscribe::Configuration& subscribe);
platform::drvbus::morvane80211_nan_role_cfg roleRecord(const NANElectionParameters& parameters);
platform::drvbus::morvane80211_nan_forced_disc_beacon_transmission forcedBeaconRecord(
    const NANDiscoveryBeaconTransmissionSchedule& schedule);

NANDriverCapabilities nanCapabilitiesOf(const platform::drvbus::morvane80211_nan_device_capability& record);
hopkit::WiFiAwareDataSessionStatisticsReport statisticsReportOf(
    WiFiAddress peer, const platform::drvbus::morvane80211_nan_data_session_statistics& record);

}  // namespace peerlink
