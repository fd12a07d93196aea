#include "frameworks/hopkit/PeerlinkClient.h"

#include "frameworks/hopkit/ClientSession.h"
#include "frameworks/hopkit/FennelMsgportDelegates.h"

namespace hopkit {
namespace {

using platform::Dictionary;
using platform::msgport::Answer, platform::msgport::Failure;
using Daemon = PeerlinkMsgportProtocol;

template <class T>
Result<T> resultOf(const Answer<T>& answer) {
  if (const auto* failure = std::get_if<Failure>(&answer)) return Error{*failure};
  return std::get<T>(answer);
}

template <class T>
Result<T> resultOf(const Answer<std::optional<T>>& answer) {
  const auto result = resultOf<std::optional<T>>(answer);
  if (!result) return result.error();
  if (!*result) return Error{PeerlinkError::unavailable};
  return **result;
}

template <auto method, class T, class... Argument>
void ask(PeerlinkEndpointType type, const platform::SerialQueue& queue, ResultHandler<T> handler,
         Argument... argument) {
  const PeerlinkMsgportConnection connection{type, queue};
  connection.call<method>(std::move(argument)..., [connection, handler = std::move(handler)](const auto& answer) {
    connection.invalidate();
    handler(resultOf<T>(answer));
  });
}

struct PeerCollector final : PeerlinkFennelPeerQueryMsgportDelegate {
  void addedPeer(const Dictionary& information, Reply<std::monostate> taken) override {
    peers.push_back(information);
    taken({});
  }

  std::vector<Dictionary> peers;
};

}  // namespace

void PeerlinkClient::queryDeviceCapabilities(ResultHandler<WiFiAwareDeviceCapabilities> handler) const {
  ask<&Daemon::queryCurrentDeviceCapabilities>(PeerlinkEndpointType::nan, queue_, std::move(handler));
}

void PeerlinkClient::queryFennelState(ResultHandler<PeerlinkFennelState> handler) const {
  ask<&Daemon::queryFennelState>(PeerlinkEndpointType::fennel, queue_, std::move(handler));
}

void PeerlinkClient::queryFennelPeers(ResultHandler<std::vector<Dictionary>> handler) const {
  const auto collector = std::make_shared<PeerCollector>();
  const PeerlinkMsgportConnection connection{
      PeerlinkEndpointType::fennel, queue_,
      platform::msgport::ExportedObject::as<PeerlinkFennelPeerQueryMsgportDelegate>(collector)};
  connection.call<&Daemon::queryPeers>(
      [connection, collector, handler = std::move(handler)](const Answer<PeerlinkError>& answer) {
        connection.invalidate();
        if (const auto error = ClientSession::errorIn(answer)) return handler(*error);
        handler(std::move(collector->peers));
      });
}

void PeerlinkClient::queryAverageRSSI(const WiFiMACAddress& fennelPeer, ResultHandler<std::int32_t> handler) const {
  ask<&Daemon::queryAverageRSSIForFennelPeer>(PeerlinkEndpointType::fennel, queue_, std::move(handler), fennelPeer);
}

void PeerlinkClient::queryFennelStatistics(ResultHandler<Dictionary> handler) const {
  ask<&Daemon::queryFennelStatistics>(PeerlinkEndpointType::fennel, queue_, std::move(handler));
}

void PeerlinkClient::queryFennelLowLatencyStatistics(ResultHandler<Dictionary> handler) const {
  ask<&Daemon::queryFennelLowLatencyStatistics>(PeerlinkEndpointType::fennel, queue_, std::move(handler));
}

void PeerlinkClient::queryVidcastConnectivity(const WiFiMACAddress& fennelPeer,
                                              ResultHandler<std::int32_t> handler) const {
  ask<&Daemon::queryVidcastConnectivity>(
      PeerlinkEndpointType::fennel, queue_, std::move(handler),
      FennelTrafficRegistrationConfiguration{services::vidcastConnectivity, fennelPeer});
}

void PeerlinkClient::queryActiveServices(ResultHandler<std::vector<FennelTrafficRegistrationService>> handler) const {
  ask<&Daemon::queryActiveServiceUniqueIdentifiers>(PeerlinkEndpointType::peerToPeer, queue_, std::move(handler));
}

}  // namespace hopkit
