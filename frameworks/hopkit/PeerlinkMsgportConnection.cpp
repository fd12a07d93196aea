#include "frameworks/hopkit/PeerlinkMsgportConnection.h"

#include "platform/msgport/Entitlements.h"
#include "platform/queue/Process.h"
#include "platform/text/Unicode.h"

namespace hopkit {

using platform::msgport::Answer, platform::msgport::Connection, platform::msgport::Endpoint;

namespace {

/// The daemon may wait 30 s for a new interface of the driver, on the queue that serves a link's clients.
constexpr std::chrono::seconds longestSilence{45};

}  // namespace

struct PeerlinkMsgportConnection::State : std::enable_shared_from_this<State> {
  explicit State(platform::SerialQueue queue) : queue{std::move(queue)} {}

  void lookUp(PeerlinkEndpointType type, platform::msgport::ExportedObject delegate,
              Connection::InvalidationHandler invalidated) {
    const auto lookup = Connection::open({std::string{peerlinkServiceName}}, queue);
    auto found = [self = shared_from_this(), lookup, delegate = std::move(delegate),
                  invalidated = std::move(invalidated)](const Answer<Endpoint>& answer) mutable {
      lookup->invalidate();
      if (const auto* endpoint = std::get_if<Endpoint>(&answer)) {
        const auto connection = Connection::open(*endpoint, self->queue, std::move(delegate));
        connection->setInvalidationHandler(std::move(invalidated));
        connection->setLongestSilence(longestSilence);
        connection->resume();
        return self->proceed(connection);
      }
      if (invalidated) invalidated(std::get<platform::msgport::Failure>(answer));
      self->proceed(lookup);  // Every call on the ended connection fails with the reason why it ended.
    };
    lookup->call<&PeerlinkMsgportListenerProtocol::endpointForType>(
        type, platform::repairedUTF8(platform::Process::current().name()), std::move(found));
    lookup->resume();
  }

  void proceed(std::shared_ptr<Connection> with) {
    connection = std::move(with);
    for (const auto& work : std::exchange(waiting, {})) work(*connection);
  }

  void perform(Work work) {
    if (connection) return work(*connection);
    waiting.push_back(std::move(work));
  }

  const platform::SerialQueue queue;
  std::shared_ptr<Connection> connection;
  std::vector<Work> waiting;
};

PeerlinkMsgportConnection::PeerlinkMsgportConnection(PeerlinkEndpointType type, const platform::SerialQueue& queue,
                                                     platform::msgport::ExportedObject delegate,
                                                     Connection::InvalidationHandler invalidated)
    : state_{std::make_shared<State>(queue)} {
  queue.async([state = state_, type, delegate = std::move(delegate), invalidated = std::move(invalidated)]() mutable {
    state->lookUp(type, std::move(delegate), std::move(invalidated));
  });
}

void PeerlinkMsgportConnection::whenConnected(Work work) const {
  state_->queue.async([state = state_, work = std::move(work)]() mutable { state->perform(std::move(work)); });
}

void PeerlinkMsgportConnection::ping() const { whenConnected(&Connection::ping); }

void PeerlinkMsgportConnection::invalidate() const { whenConnected(&Connection::invalidate); }

bool PeerlinkMsgportConnection::supportsPeerlink() {
  const auto& self = platform::Process::current().identity();
  return platform::msgport::isEntitled({self.processID, self.userID, self.groupID, self.executable},
                                       peerlinkEntitlement);
}

platform::ErrorObject PeerlinkMsgportConnection::convertError(PeerlinkError code) {
  return {"morvanesys.peerlink.error", platform::rawValue(code), std::string{platform::caseText(code)}};
}

}  // namespace hopkit
