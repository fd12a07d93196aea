#pragma once

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/PeerlinkError.h"
#include "frameworks/hopkit/PeerlinkFennelState.h"
#include "frameworks/hopkit/WiFiAwareConfiguration.h"
#include "frameworks/hopkit/WiFiAwareDeviceCapabilities.h"
#include "platform/msgport/Endpoint.h"
#include "platform/msgport/Reply.h"
#include "platform/value/Value.h"

/// These are the protocols with which every client begins. A client asks the named service for the endpoint of a link,
/// connects to that endpoint, and makes one request there. The object that the request creates then takes the
/// connection over.
namespace hopkit {

using platform::msgport::Reply;

inline constexpr std::string_view peerlinkServiceName = "morvanesys.peerlinkd";
inline constexpr std::string_view peerlinkEntitlement = "morvanesys.peerlinkd";
/// The notice that the daemon posts each time it has started.
inline constexpr std::string_view peerToPeerAvailableNotification = "morvanesys.peerlinkd.available";

enum class PeerlinkEndpointType : std::uint64_t { peerToPeer = 0, nan = 1, fennel = 2 };
BOOST_DESCRIBE_ENUM(PeerlinkEndpointType, peerToPeer, nan, fennel)

enum class PeerlinkMsgportResponderType : std::uint64_t {
  transaction = 0,            ///< On the peer-to-peer endpoint.
  trafficPolicy = 1,          ///< On the peer-to-peer endpoint.
  fennelSonarOffload = 2,     ///< On the Fennel endpoint.
  wiFiAwareSonarOffload = 3,  ///< On the NAN endpoint.
  uiAgent = 4,                ///< On the peer-to-peer endpoint.
};
BOOST_DESCRIBE_ENUM(PeerlinkMsgportResponderType, transaction, trafficPolicy, fennelSonarOffload, wiFiAwareSonarOffload,
                    uiAgent)

struct PeerlinkMsgportListenerProtocol {
  static constexpr std::string_view protocolName = "PeerlinkMsgportListenerProtocol";
  virtual ~PeerlinkMsgportListenerProtocol() = default;

  /// `processName` is for the daemon's log.
  virtual void endpointForType(PeerlinkEndpointType type, const std::string& processName,
                               Reply<platform::msgport::Endpoint> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkMsgportListenerProtocol, (), (endpointForType))

/// On the wrong endpoint a request gets `invalidRequest`, and a query an empty answer.
struct PeerlinkMsgportProtocol {
  static constexpr std::string_view protocolName = "PeerlinkMsgportProtocol";
  virtual ~PeerlinkMsgportProtocol() = default;

  // On the NAN endpoint.
  virtual void createSubscribe(WiFiAwareSubscribeConfiguration configuration, Reply<PeerlinkError> reply) = 0;
  virtual void createPublish(WiFiAwarePublishConfiguration configuration, Reply<PeerlinkError> reply) = 0;
  virtual void createDatapath(WiFiAwareDatapathConfiguration configuration, Reply<PeerlinkError> reply) = 0;
  virtual void queryCurrentDeviceCapabilities(Reply<std::optional<WiFiAwareDeviceCapabilities>> reply) = 0;

  // On the Fennel endpoint.
  virtual void startMonitoringFennelState(PeerlinkFennelStateMonitorConfiguration configuration,
                                          Reply<PeerlinkError> reply) = 0;
  virtual void queryFennelState(Reply<std::optional<PeerlinkFennelState>> reply) = 0;
  /// The result is in dBm, or 0 if it is not known.
  virtual void queryAverageRSSIForFennelPeer(WiFiMACAddress peer, Reply<std::int32_t> reply) = 0;
  /// The peers go to the client's `PeerlinkFennelPeerQueryMsgportDelegate` first.
  virtual void queryPeers(Reply<PeerlinkError> reply) = 0;
  virtual void queryFennelStatistics(Reply<platform::Dictionary> reply) = 0;
  virtual void queryFennelLowLatencyStatistics(Reply<platform::Dictionary> reply) = 0;
  /// The result is 0 if the peer can be streamed to, else a number of `platform::errors` or a status of the driver.
  virtual void queryVidcastConnectivity(FennelTrafficRegistrationConfiguration configuration,
                                        Reply<std::int32_t> reply) = 0;

  // On the peer-to-peer endpoint.
  virtual void queryActiveServiceUniqueIdentifiers(Reply<std::vector<FennelTrafficRegistrationService>> reply) = 0;

  /// Each type of responder is created on the endpoint that its case names.
  virtual void createMsgportResponder(PeerlinkMsgportResponderType type, Reply<PeerlinkError> reply) = 0;
  /// The daemon refuses this request on every endpoint.
  virtual void dump(std::vector<std::string> identifiers, std::int64_t maximumDepth, Reply<PeerlinkError> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkMsgportProtocol, (),
                      (createSubscribe, createPublish, createDatapath, queryCurrentDeviceCapabilities,
                       startMonitoringFennelState, queryFennelState, queryAverageRSSIForFennelPeer, queryPeers,
                       queryFennelStatistics, queryFennelLowLatencyStatistics, queryVidcastConnectivity,
                       queryActiveServiceUniqueIdentifiers, createMsgportResponder, dump))

}  // namespace hopkit
