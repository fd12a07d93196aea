#pragma once

#include "standins/radiantd/Base.h"

namespace standins::radiantd {

/// Whoever has asked for a join or a scan. The default value stands for the daemon itself.
struct Client {
  std::uint64_t number = 0;  ///< Each connection has its own.
  std::uint32_t userID = 0;

  bool operator==(const Client&) const = default;
};

/// Names an association.
struct JoinTicket {
  Client client;
  AssociationID association{};

  bool operator==(const JoinTicket&) const = default;
};

/// A wish to join a network.
struct Join {
  bool isAutomatic = false;  ///< Nobody has asked for it.
  JoinTicket ticket;
  std::optional<std::uint32_t> userID;  ///< The user whose agent helps with it.
  bool isByAdministrator = false;
  bool isInvited = false;  ///< The daemon has asked the user at the machine for it, as its own password has failed.
  AssociationRequest request;
  std::optional<RdTetherDevice> phone;  ///< With a phone, the network and its password come from the user's agent.
  /// The known network that is joined automatically. If the machine has no 802.1X account for it, the agent is asked.
  std::optional<RdNetworkProfile> profile;
  bool usesStoredAccountOnly = false;  ///< The agent then asks its user nothing.
};

}  // namespace standins::radiantd
