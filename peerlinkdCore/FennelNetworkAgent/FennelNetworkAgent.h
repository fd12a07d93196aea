#pragma once

#include <map>
#include <set>

#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "platform/agents/NetworkAgentRegistration.h"

namespace peerlink {

class FennelLink;
class MsgportSession;

/// Registers traffic for ordinary network clients that connect to a Fennel peer, so that they need not speak the
/// daemon's protocol. The account of a client's path names the service, and its endpoint the peer. A client is never
/// told what became of its registration, so one that fails is tried again, unless it conflicts with another service.
/// The agent belongs to the Fennel queue.
class FennelNetworkAgent final : private platform::NetworkAgent,
                                 public std::enable_shared_from_this<FennelNetworkAgent> {
 public:
  static constexpr std::string_view agentDomain = "morvanesys.peerlinkd";
  static constexpr std::string_view agentType = "Fennel";

  /// Gives null when the registry refuses the agent.
  static std::shared_ptr<FennelNetworkAgent> make(const FennelLink& link);

  /// Serves the clients that have asked for a host before its peer was heard, or whose host has another address now.
  void peersUpdated();

 private:
  using Registration = hopkit::FennelTrafficRegistrationConfiguration;

  /// The coordinator counts holds by session. Each assertion has a session of its own, so that its end gives back only
  /// what it has gained, and nothing if it was refused.
  struct Hold {
    Registration registration;
    std::shared_ptr<MsgportSession> session;
  };

  struct Client {
    enum class State {
      asking,    ///< The coordinator is about to take the hold. A new path of the client waits for that.
      answered,  ///< It has taken or refused the hold.
    };

    Hold hold;
    State state = State::asking;
    P2PTimer retryTimer{};  ///< It runs after a refusal that may not last.
  };

  explicit FennelNetworkAgent(const FennelLink& link);

  bool assertAgent(const platform::UUID& clientID) override;
  void unassertAgent(const platform::UUID& clientID) override;

  /// Both log why there is none.
  std::optional<Registration> registrationFor(const platform::UUID& clientID) const;
  std::optional<hopkit::WiFiMACAddress> peerAt(const platform::HostEndpoint& endpoint) const;

  /// Asserts the agent again if the client's newest path leads elsewhere than the hold that it has.
  void followPath(const platform::UUID& clientID);
  void take(const platform::UUID& clientID);
  void answered(const platform::UUID& clientID, const Hold& hold, const std::optional<platform::ErrorObject>& error);
  void giveBack(const platform::UUID& clientID, const Hold& hold) const;

  const FennelLink& link_;
  platform::NetworkAgentRegistration agentRegistration_;
  std::map<platform::UUID, Client> clients_;
  std::set<platform::UUID> unserved_;  ///< The latest path of these clients names no known peer.
};

}  // namespace peerlink
