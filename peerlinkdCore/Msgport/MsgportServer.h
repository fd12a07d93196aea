#pragma once

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "platform/msgport/Listener.h"

namespace peerlink {

/// The server to which clients connect. Its named service admits entitled clients and hands them one of three anonymous
/// endpoints, each on the queue of its link; every connection to one of those becomes a session. UI agents are admitted
/// too, and `RequestDispatcher` holds them to their one request. `P2PMain` owns the server for the life of the process.
class MsgportServer {
 public:
  /// The handler runs on the queue of the session, and must resume the session.
  using SessionHandler = std::function<void(const std::shared_ptr<MsgportSession>&)>;

  /// Throws `std::system_error` when it cannot listen, as when another daemon runs.
  explicit MsgportServer(SessionHandler newSessionHandler);
  MsgportServer(const MsgportServer&) = delete;

  /// Starts to accept clients, and posts the notice for which early clients wait.
  void start();

 private:
  class EndpointService;
  using Connection = platform::msgport::Connection;
  using Listener = platform::msgport::Listener;

  struct Process {
    int processID = 0;
    std::string name;
  };

  Listener::Delegate admitting(void (MsgportServer::*accept)(const std::shared_ptr<Connection>&));
  void acceptAtService(const std::shared_ptr<Connection>& connection);
  void acceptAtEndpoint(const std::shared_ptr<Connection>& connection);

  /// Gives none for a type that does not exist.
  std::optional<platform::msgport::Endpoint> endpointFor(hopkit::PeerlinkEndpointType type, Process asker);
  std::optional<std::string> nameOfProcess(int processID);

  const SessionHandler newSessionHandler_;

  std::mutex lastProcessLock_;
  std::optional<Process> lastProcess_;  // This process was the last to ask for an endpoint.

  Listener listener_;
  Listener p2pListener_;
  Listener fennelListener_;
  Listener nanListener_;
};

}  // namespace peerlink
