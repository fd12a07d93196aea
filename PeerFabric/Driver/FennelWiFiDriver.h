#pragma once

#include "PeerFabric/Channels/ChannelSequence.h"
#include "PeerFabric/Driver/FennelPeerTraffic.h"
#include "PeerFabric/Driver/WiFiDriver.h"
#include "PeerFabric/Fennel/UnicastMasterIndicationOptions.h"
#include "platform/drvbus/FennelStatisticsRecords.h"

namespace peerlink {

class FennelPeer;
struct FennelSoftErrorReport;

struct FennelPreferredChannels {
  ChannelInformation master;
  ChannelInformation primary;
  ChannelInformation secondary;

  bool operator==(const FennelPreferredChannels&) const = default;
};

/// The operations of the Fennel link. The driver runs the link and builds its frames; the daemon only steers it.
class FennelWiFiDriver : public virtual WiFiDriver {
 public:
  static constexpr std::int32_t normalMode = 0, suspendedMode = 2;  ///< These are the operating modes.

  // The getters do not throw. Without an answer they give none, zeros or an empty sequence.
  virtual std::optional<bool> isSyncEnabled() const = 0;
  virtual std::uint32_t strategy() const = 0;
  virtual FennelPreferredChannels preferredChannels() const = 0;
  virtual ChannelSequence channelSequence() const = 0;
  virtual std::int32_t operatingMode() const = 0;
  virtual std::optional<platform::drvbus::morvane80211_fennel_statistics> statistics() const = 0;
  virtual std::optional<platform::drvbus::morvane80211_fennel_low_latency_statistics> lowLatencyStatistics() const = 0;

  virtual void setOperatingMode(std::int32_t mode) = 0;
  virtual void setVidcastSinkMode(bool isEnabled) = 0;
  virtual void setSocialTimeSlotsEnabled(bool isEnabled) = 0;

  virtual void registerPeerTraffic(const FennelPeerTraffic& traffic, bool isActive) = 0;
  /// Sends the peer a unicast master indication (UMI).
  virtual void setUMITransmitPeer(FennelActionFrame::UnicastMasterIndicationOptions option, WiFiAddress peer) = 0;
  /// Adds or withdraws a DNS record, or without a value a query. An empty key withdraws everything.
  virtual void sendServiceRequest(bool isAdding, ByteView key, std::optional<ByteView> value) = 0;
  /// Tells the driver of a peer whose services are of interest.
  virtual void setAdvertisers(const FennelPeer& peer) = 0;
  virtual void reportLeakedServiceRegistration(const FennelSoftErrorReport& report) = 0;
};

}  // namespace peerlink
