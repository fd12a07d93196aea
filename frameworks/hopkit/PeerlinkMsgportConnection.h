#pragma once

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "platform/msgport/Connection.h"

namespace hopkit {

/// A connection to one of the daemon's endpoints, good for one request and for the calls to what that creates. Calls
/// may be made at once and from any thread: they wait while the endpoint is looked up. Copies are the same connection,
/// which stays open until either side invalidates it.
class PeerlinkMsgportConnection {
 public:
  PeerlinkMsgportConnection(PeerlinkEndpointType type, const platform::SerialQueue& queue,
                            platform::msgport::ExportedObject delegate = {},
                            platform::msgport::Connection::InvalidationHandler invalidated = {});

  template <auto method, class... Argument>
  void call(Argument... argument) const {
    whenConnected([... argument = std::move(argument)](platform::msgport::Connection& connection) mutable {
      connection.call<method>(std::move(argument)...);
    });
  }

  /// Ends the connection if the daemon hangs. Only calls that await an answer do this by themselves.
  void ping() const;
  void invalidate() const;

  /// Tells whether this process is entitled to use the daemon, which need not be running.
  static bool supportsPeerlink();

  /// Wraps a code in an error object, which has neither a failure reason nor a recovery suggestion.
  static platform::ErrorObject convertError(PeerlinkError code);

 private:
  struct State;
  using Work = platform::UniqueFunction<void(platform::msgport::Connection&)>;

  void whenConnected(Work work) const;

  std::shared_ptr<State> state_;
};

}  // namespace hopkit
