#pragma once

#include "platform/drvbus/FennelRecords.h"
#include "platform/drvbus/FennelStatisticsRecords.h"
#include "standins/radio/Chip/Link.h"
#include "standins/radio/Fennel/FennelFrames.h"
#include "standins/radio/Fennel/FennelServices.h"
#include "standins/radio/Fennel/FennelSessions.h"

namespace standins::radio {

class Station;

/// The Fennel side of the chip. It is on the air while its interface is up and the host has a service or a traffic
/// registration, or a peer has started a session with it, and for a few seconds more. Meanwhile it broadcasts its
/// services every second and after each change, and tells a peer when traffic to that peer starts or stops. A chip
/// reset changes none of this.
class FennelDevice final : public Subject {
 public:
  /// What the statistics channels show of Fennel.
  struct Activity {
    bool isOn = false;
    std::size_t peers = 0;
    Traffic traffic;
    std::uint32_t sentBytes = 0;
    std::uint32_t receivedBytes = 0;
  };

  FennelDevice(Chip& chip, const Station& station);

  Activity activity() const {
    return {link_.isOpen(), state_.peers.size(), link_.traffic(), state_.sentBytes, state_.receivedBytes};
  }

  void hear(const Frame& frame) override { link_.hear(frame); }
  void conditionsChanged() override { update(); }
  void interfaceRemoved(Role role) override;
  void peerLost(const MACAddress& peer) override;
  void clientRemoved(ClientID client) override;

 private:
  struct Registration {
    std::string service;
    MACAddress peer{};
    std::uint32_t latencyClass = 0;  ///< Tells apart the transactions that share one service.
    MACAddress ssidHash{};
    std::uint8_t channel = 0;
    ClientID client = 0;  ///< A registration ends with the process that made it.
    TimePoint started = now();
  };

  /// This state is lost when the interface is removed.
  struct State {
    std::uint32_t mode = 0;
    std::vector<Registration> registrations;
    std::map<MACAddress, TimePoint> peers;  ///< The time at which each peer was last heard.
    ChannelSequence channels{};
    bool isRealTime = false;
    TimePoint lastNeeded;
    TimePoint lastSwitched;
    std::uint32_t sentBytes = 0;
    std::uint32_t receivedBytes = 0;
    std::uint32_t suspensions = 0;
    Chip::Job clock;
    Chip::Job nextAnnouncement;
  };

  void enterQueries();
  std::int32_t changeService(Call& call);
  std::int32_t changeRegistration(const Call& call);
  void tellPeer(const Registration& registration, bool isStart);
  std::int32_t indicate(const MACAddress& peer, std::uint32_t option, Link::Completion completion);

  void update();
  void switchOn();
  void switchOff();
  void updateChannels();
  void tick();
  void announce();
  void announceSoon();
  bool receive(const Frame& frame, const FennelFrame& received);
  void peersChanged();

  FennelNode node() const;
  drvbus::morvane80211_fennel_sync_channel_sequence channelSequence() const;
  drvbus::morvane80211_fennel_statistics statistics() const;
  ByteString peerDatabase() const;
  drvbus::morvane80211_fennel_low_latency_configs sessionFacts(const Traffic& traffic, TimePoint started) const;
  void postSessionStatistics(const Registration& ended);

  Chip& chip_;
  const Station& station_;
  Link link_;
  FennelServices services_;
  FennelSessions sessions_;
  State state_;
};

}  // namespace standins::radio
