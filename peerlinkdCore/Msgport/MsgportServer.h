#pragma once

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "platform/msgport/Listener.h"

namespace peerlink {

/// The daemon's front door. Its named service admits entitled clients and hands them one of three anonymous
/// endpoints, each on the queue of its link; every connection to one of those becomes a session. `P2PMain` owns it for
/// the life of the process.
class MsgportServer {
 public:
  /// Runs on the queue of the session, and resumes it.
  using SessionHandler = std::function<void(const std::shared_ptr<MsgportSession>&)>;

  /// Throws `std::system_error` when it cannot listen, as when another daemon runs.
  MsgportServer(std::string_view serviceName, std::string_view entitlement, SessionHandler newSessionHandler);
  MsgportServer(const MsgportServer&) = delete;

  /// Lets clients in and tells those that wait for the daemon.
  void start();

 private:
  class Receptionist;
  using Connection = platform::msgport::Connection;
  using Listener = platform::msgport::Listener;

  struct Process {
    int processID = 0;
    std::string name;
  };

  Listener::Delegate admitting(void (MsgportServer::*accept)(const std::shared_ptr<Connection>&));
  void acceptAtService(const std::shared_ptr<Connection>& connection);
  void acceptAtEndpoint(const std::shared_ptr<Connection>& connection);

  /// None for a type that does not exist.
  std::optional<platform::msgport::Endpoint> endpointFor(hopkit::PeerlinkEndpointType type, Process asker);
  std::optional<std::string> nameOfProcess(int processID);

  const std::string entitlement_;
  const SessionHandler newSessionHandler_;

  std::mutex lastProcessLock_;
  std::optional<Process> lastProcess_;  // the one that last asked for an endpoint

  Listener listener_;
  Listener p2pListener_;
  Listener fennelListener_;
  Listener nanListener_;
};

}  // namespace peerlink
