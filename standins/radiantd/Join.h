#pragma once

#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// Names an association.
struct JoinTicket {
  std::uint64_t client = 0;  ///< It is 0 if the daemon joins by itself.
  AssociationID association{};

  bool operator==(const JoinTicket&) const = default;
};

/// A wish to join a network.
struct Join {
  enum class Origin { client, autoJoin, hotspotOffer };

  Origin origin = Origin::client;
  JoinTicket ticket;
  std::optional<std::uint32_t> userID;  ///< The user whose agent helps with it.
  bool isByAdministrator = false;
  /// The daemon has asked this user for the network, because its own password has failed, and the user is certainly the
  /// one at the machine. Anybody could otherwise set up a false access point and then answer.
  bool isInvited = false;
  AssociationRequest request;
  std::optional<RdTetherDevice> phone;  ///< With a phone, the network and its password come from the user's agent.
  /// The known network that is joined automatically. If the machine has no 802.1X account for it, the agent is asked.
  std::optional<RdNetworkProfile> profile;
  bool usesStoredAccountOnly = false;  ///< The agent then asks its user nothing.
  /// The machine was online or on its way there, and goes back to a known network if this join comes to nothing.
  bool isDetour = false;
};

}  // namespace standins::radiantd
