#pragma once

#include <map>

#include "PeerFabric/Queues/MainQueues.h"
#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "platform/agents/NetworkAgentRegistration.h"

namespace peerlink {

class FennelLink;
class MsgportSession;

/// Registers traffic for ordinary network clients that connect to a Fennel peer, so that they need not speak the
/// daemon's protocol. The account of a client's path names the service, and its endpoint the peer. A client is never
/// told what became of its registration, so one that fails is tried again. The agent belongs to the Fennel queue.
class FennelNetworkAgent final : private platform::NetworkAgent,
                                 public std::enable_shared_from_this<FennelNetworkAgent> {
 public:
  static constexpr std::string_view agentDomain = "morvanesys.peerlinkd";
  static constexpr std::string_view agentType = "Fennel";

  /// Gives null when the registry refuses the agent.
  static std::shared_ptr<FennelNetworkAgent> make(const FennelLink& link);

  /// Soon serves the clients that have asked for a host before its peer was heard, or whose host has another address.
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
      unserved,  ///< Its latest path names no known peer. It keeps what an earlier path has gained.
      asking,    ///< The coordinator is about to take the hold. A new path of the client waits for that.
      answered,  ///< It has taken or refused the hold.
    };

    State state = State::unserved;
    std::optional<Hold> hold;
    P2PTimer retryTimer;  ///< It runs after a refusal.
  };

  explicit FennelNetworkAgent(const FennelLink& link);

  bool assertAgent(const platform::UUID& clientID) override;
  void unassertAgent(const platform::UUID& clientID) override;

  /// Both log why there is none.
  std::optional<Registration> registrationFor(const platform::UUID& clientID) const;
  std::optional<hopkit::WiFiMACAddress> peerAt(const platform::HostEndpoint& endpoint) const;

  /// Registers the traffic for the client's newest path. If the client has that hold already, it is taken again only
  /// for a new assertion, because the link may have ended it.
  void serve(const platform::UUID& clientID, Client& client, bool isAsserted);
  void serveAgain();
  void take(const platform::UUID& clientID, Client& client);
  void answered(const platform::UUID& clientID, const Hold& hold, const std::optional<platform::ErrorObject>& error);
  void giveBack(const platform::UUID& clientID, const Hold& hold) const;

  const FennelLink& link_;
  platform::NetworkAgentRegistration agentRegistration_;
  std::map<platform::UUID, Client> clients_;
  P2PTimer updateTimer_;
};

}  // namespace peerlink
