#pragma once

#include "standins/radiantd/Joiner.h"

namespace standins::radiantd {

/// Offers the user a way out while no known network is in range: a nearby phone's hotspot, or else the list of
/// networks. It also warns of a low battery in the phone whose hotspot is joined.
class HotspotOffers {
 public:
  HotspotOffers(SerialQueue queue, const Settings& settings, const Link& link, KnownNetworks& known,
                const UserAgents& agents, Joiner& joiner);

  /// Each time that this turns true, the user at the machine gets at most one phone and one list. Repeat the call while
  /// it stays true, because nothing tells when another user has come to the machine.
  void setStranded(bool isStranded);
  /// Call this when the link or the agents have changed.
  void update();
  /// Call this before sleep, for which the agents take their banners down. The next `update` starts over.
  void stopBrowsing();

  void foundPhones(std::uint32_t userID, const std::vector<RdTetherDevice>& phones);
  void respond(std::uint32_t userID, const AutoHotspotResponse& response);

 private:
  enum class State {
    idle,        ///< The machine needs no hotspot.
    looking,     ///< It needs one, and no phone has been found.
    hasOffered,  ///< The user has been offered a phone, or the machine has tried it by itself.
  };

  /// The link may stand a moment before its join ends, and with it the search.
  bool mayOffer() const { return state_ == State::looking && !link_.isJoined(); }
  const Hotspot* joinedHotspot() const;
  void startLooking();
  void connect(std::uint32_t userID, const RdTetherDevice& phone);

  const SerialQueue queue_;
  const Settings& settings_;
  const Link& link_;
  KnownNetworks& known_;
  const UserAgents& agents_;
  Joiner& joiner_;

  State state_ = State::idle;
  Timer listDelay_;
  UserAgents::Agent browser_;        ///< The agent that has been told to browse for phones.
  bool hasWarnedOfBattery_ = false;  ///< Through `browser_`, of the joined phone.
  TimePoint acceptedAt_;             ///< When a user has last accepted an offer.
};

}  // namespace standins::radiantd
