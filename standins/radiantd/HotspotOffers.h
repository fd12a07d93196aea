#pragma once

#include <set>

#include "standins/radiantd/Joiner.h"

namespace standins::radiantd {

/// Offers the user a way out while no known network is in range: a nearby phone's hotspot, or else the list of
/// networks. It also warns of a low battery in the phone whose hotspot is joined.
class HotspotOffers {
 public:
  HotspotOffers(const Settings& settings, const Link& link, const KnownNetworks& known, const ScanCache& cache,
                const UserAgents& agents, Joiner& joiner);

  /// Call this after each search in vain. The user at the machine is offered a phone until they decline it, and the
  /// list of networks once. The list waits for the second call, by which a phone would have been found, and for a
  /// network to show. Nothing else tells that another user has come to the machine, or that the agent shows the phone
  /// no more.
  void offer();
  /// Call this when the machine needs no way out any more. The next `offer` starts over.
  void withdraw();
  /// Call this when the link or the agents have changed.
  void update();
  /// Call this before sleep, for which the agents take their banners down. The next `update` starts over.
  void stopBrowsing();

  void foundPhones(std::uint32_t userID, const std::vector<RdTetherDevice>& phones);
  void respond(std::uint32_t userID, const AutoHotspotResponse& response);

 private:
  /// What the machine's users have seen and said since it has been stranded.
  struct Need {
    std::set<std::uint32_t> declinedBy;       ///< These users want no phone.
    std::vector<UserAgents::Agent> listedBy;  ///< These agents have shown the list.
    std::string offeredPhone;                 ///< Its identifier. The offer does not change while this phone is near.
  };

  const Hotspot* joinedHotspot() const;
  /// Tells whether the machine needs a hotspot, and the user at it may join one and has not declined.
  bool mayOfferPhone() const;
  void showListIfNoPhoneIsNear();
  /// Repeats what the user should know of the phones in range. The agent shows it once.
  void reportPhones();
  void connect(std::uint32_t userID, const RdTetherDevice& phone);

  const Settings& settings_;
  const Link& link_;
  const KnownNetworks& known_;
  const ScanCache& cache_;
  const UserAgents& agents_;
  Joiner& joiner_;

  std::optional<Need> need_;            ///< It is there while the machine is stranded.
  UserAgents::Agent browser_;           ///< The agent that has been told to browse for phones.
  std::vector<RdTetherDevice> phones_;  ///< What `browser_` has found.
  bool hasWarnedOfBattery_ = false;     ///< Through `browser_`, of the joined phone.
};

}  // namespace standins::radiantd
