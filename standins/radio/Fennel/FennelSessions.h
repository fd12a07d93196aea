#pragma once

#include <list>
#include <set>

#include "standins/radio/Chip/Link.h"

namespace standins::radio {

/// A service whose start and stop the peer is told of, by these options in a unicast master indication (UMI).
struct IndicatedService {
  std::string_view name;
  std::uint32_t start = 0;
  std::uint32_t stop = 0;
  bool isRealTime = true;
  bool isLowLatency = false;

  /// Returns null for a service of which peers are not told.
  static const IndicatedService* named(std::string_view name);
};

/// Keeps the two ends of a session in step. It repeats each start or stop of this radio until the peer has
/// acknowledged it, and it remembers the sessions that peers have started.
class FennelSessions {
 public:
  /// Sends one indication. The completion never runs if the link is off or drops the frame.
  using Send = std::function<void(const MACAddress& peer, std::uint32_t option, Link::Completion)>;

  explicit FennelSessions(Send send) : send_{std::move(send)} {}

  /// The news replaces any older news of that service which the peer has not got yet.
  void tell(const MACAddress& peer, const IndicatedService& service, bool isStart);
  /// Call this while no frame is on its way to the peer.
  void repeatTo(const MACAddress& peer);

  void hear(const MACAddress& peer, std::uint32_t option);
  void forgetStartedBy(const MACAddress& peer);
  bool isAnyStartedByPeer() const { return !startedByPeers_.empty(); }

 private:
  struct Indication {
    std::uint64_t serial = 0;
    MACAddress peer{};
    const IndicatedService* service = nullptr;
    bool isStart = false;
  };

  void send(const Indication& indication);

  const Send send_;
  std::uint64_t lastSerial_ = 0;
  std::list<Indication> unacknowledged_;  // The oldest comes first.
  std::set<std::pair<MACAddress, std::string_view>> startedByPeers_;
};

}  // namespace standins::radio
