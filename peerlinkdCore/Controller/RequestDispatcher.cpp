/*
 * Answers the one request that a client session may make. `accept` exports a dispatcher on the
 * session, and the request then goes through `takeRequest`, which withdraws it again, and in most
 * cases through `mayUse`, before an interface is looked up. Requests for a link run a body inside
 * `use`, which turns a missing interface or a thrown `WiFiError` into a code for the client.
 * Replies without room for a code show a refusal as an empty value, a zero or an error number.
 */
#include "peerlinkdCore/Controller/RequestDispatcher.h"

#include <set>

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Fennel/FennelPeer.h"
#include "PeerFabric/FennelStatistics/LinkStatistics.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/NANAvailability/NANBitmap.h"
#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "peerlinkdCore/FennelInterface/FennelInterface.h"
#include "peerlinkdCore/NANDiscovery/NANDiscoveryEngine.h"
#include "peerlinkdCore/NANInterface/NANInterface.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

using hopkit::WiFiAwareServiceType, platform::Dictionary;

constexpr auto dispatchLogger = loggerFor(LogCategory::controller);

// Builds the client's view of the radio from the settings and capabilities of the interface. The
// operating class is not stored but looked up from the primary channel: channel 6 with 20 MHz
// gives class 81. A channel without an entry is reported with class 0.
hopkit::WiFiAwareDeviceCapabilities capabilitiesOf(NANInterface& nan) {
  // An operating class can be looked up only for a channel with a width.
  const ChannelInformation channel{nan.settings().primaryChannel.get(), ChannelFlag::width20MHz};
  const auto entry = NANBitmap::Channel::operatingClassForChannel(channel);
  hopkit::WiFiAwareDeviceCapabilities capabilities{.operatingChannel = channel.number(),
                                                   .operatingClass = entry ? entry->operatingClass : std::uint8_t{0},
                                                   .supportsDataTransfer = nan.supportsDataTransfer(),
                                                   .supportedBands = nan.nanCapabilities.supportedBands.rawValue,
                                                   .discoveryInterfaceName = nan.interfaceName};
  for (const auto suite : nan.nanCapabilities.supportedCipherSuites)
    capabilities.supportedCipherSuites.push_back(rawValue(suite));
  return capabilities;
}

}  // namespace

// The dispatcher and the handler both hold the session by shared pointer, and the session keeps
// both of them. `takeRequest` undoes this once the request has come.
void RequestDispatcher::accept(P2PController& controller, const std::shared_ptr<MsgportSession>& session) {
  session->setExportedObject<PeerlinkMsgportProtocol>(std::make_shared<RequestDispatcher>(controller, session));
  session->setInvalidationHandler([session] {
    dispatchLogger.logError("The invalidation handler was called for {} before we could process its request", *session);
  });
  // Comes last, so that neither a request nor an invalidation can arrive before the object and the
  // handler are in place.
  session->resume();
}

// After this a second request finds no object to answer it. The handler goes as well: its message
// is true only while no request has come, and the body of the request may want to set a handler of
// its own.
void RequestDispatcher::takeRequest() const {
  session_->clearExportedObject();
  session_->removeInvalidationHandler();
}

// Runs `body` if there is an interface and turns the outcome into the client's code. Only a
// `WiFiError` is translated; another exception passes through to the caller. `link` is used for
// the log alone.
template <class Interface>
PeerlinkError RequestDispatcher::use(Interface* interface, std::string_view link,
                                     const std::function<void(Interface&)>& body) const {
  if (interface == nullptr) {
    dispatchLogger.logError("Failed to accept {} because there is no {} interface", *session_, link);
    return PeerlinkError::unavailable;
  }
  try {
    body(*interface);
    return PeerlinkError::success;
  } catch (const WiFiError& error) {
    session_->removeInvalidationHandler();  // `body` may have set a handler before it failed.
    return clientErrorCode(error);
  }
}

// The request is taken before it is checked, so a refused client cannot try again on the same
// session. The interface is looked up only after `mayUse` has agreed: the wrong endpoint gives
// `invalidRequest`, and an absent interface gives `unavailable`.
PeerlinkError RequestDispatcher::usingNANInterface(const std::function<void(NANInterface&)>& body) const {
  takeRequest();
  return mayUse(nanMain()) ? use(controller_.nanInterface(), "NAN", body) : PeerlinkError::invalidRequest;
}

// Takes the same steps on the Fennel queue, so a session on the NAN endpoint is refused here even
// if its client is entitled.
PeerlinkError RequestDispatcher::usingFennelInterface(const std::function<void(FennelInterface&)>& body) const {
  takeRequest();
  return mayUse(fennelMain()) ? use(controller_.fennelInterface(), "Fennel", body) : PeerlinkError::invalidRequest;
}

template <class Question>
auto RequestDispatcher::askFennel(Question question) const {
  // The braces matter. The code from `usingFennelInterface` is dropped, so after a refusal, a
  // missing interface or a `WiFiError` this initial value is the answer: 0 for a number,
  // `std::nullopt` for an optional, an empty dictionary.
  std::invoke_result_t<Question, FennelInterface&> answer{};
  usingFennelInterface([&](FennelInterface& fennel) { answer = question(fennel); });
  return answer;
}

// NAN

void RequestDispatcher::createSubscribe(hopkit::WiFiAwareSubscribeConfiguration configuration,
                                        Reply<PeerlinkError> reply) {
  // The user ID comes from the session and not from the configuration that the client sent. The
  // reply waits for the engine to return, so a `WiFiError` thrown there still reaches the client
  // as a code.
  reply(usingNANInterface(
      [&](NANInterface& nan) { nan.discoveryEngine().createSubscribe(session_, configuration, session_->userID()); }));
}

void RequestDispatcher::createPublish(hopkit::WiFiAwarePublishConfiguration configuration, Reply<PeerlinkError> reply) {
  reply(usingNANInterface([&](NANInterface& nan) {
    const auto& sharing = configuration.internetSharingConfiguration;
    const auto& datapath = configuration.datapathConfiguration;
    // All four conditions must hold: automatic sharing, not as the provider, with a datapath, and
    // that one of low latency. A publish without a datapath configuration therefore gets no
    // policy, whatever its sharing says.
    const bool needsPolicy = sharing && sharing->automatic && !sharing->provider && datapath &&
                             datapath->serviceType == WiFiAwareServiceType::lowLatency;
    nan.discoveryEngine().createPublish(session_, configuration, session_->userID(),
                                        needsPolicy ? controller_.lowLatencyInternetRequesterPolicy() : nullptr);
  }));
}

void RequestDispatcher::createDatapath(hopkit::WiFiAwareDatapathConfiguration configuration,
                                       Reply<PeerlinkError> reply) {
  reply(usingNANInterface([&](NANInterface& nan) {
    const auto& sharing = configuration.internetSharingConfiguration;
    // The counterpart to the test in `createPublish`: here the client must be the provider, and
    // the service type is in the configuration itself, so there is no optional datapath to check.
    const bool needsPolicy = sharing && sharing->automatic && sharing->provider &&
                             configuration.serviceType == WiFiAwareServiceType::lowLatency;
    nan.discoveryEngine().createDatapath(session_, configuration, session_->userID(),
                                         needsPolicy ? controller_.lowLatencyInternetProviderPolicy() : nullptr);
  }));
}

void RequestDispatcher::queryCurrentDeviceCapabilities(
    Reply<std::optional<hopkit::WiFiAwareDeviceCapabilities>> reply) {
  takeRequest();
  // The reply has no room for a code, so a refusal and a missing interface look the same to the
  // client: both give `std::nullopt`.
  auto* nan = mayUse(nanMain()) ? controller_.nanInterface() : nullptr;
  reply(nan != nullptr ? std::optional{capabilitiesOf(*nan)} : std::nullopt);
}

// Fennel

void RequestDispatcher::startMonitoringFennelState(hopkit::PeerlinkFennelStateMonitorConfiguration configuration,
                                                   Reply<PeerlinkError> reply) {
  reply(usingFennelInterface([&](FennelInterface& fennel) { fennel.monitorState(session_, configuration); }));
}

void RequestDispatcher::queryFennelState(Reply<std::optional<hopkit::PeerlinkFennelState>> reply) {
  // The optional is made inside the question so that the empty answer of `askFennel` is
  // `std::nullopt` and not a state with default values.
  reply(askFennel(
      [](FennelInterface& fennel) { return std::optional{fennel.stateObject(/*includingChannelSequence=*/true)}; }));
}

void RequestDispatcher::queryAverageRSSIForFennelPeer(hopkit::WiFiMACAddress address, Reply<std::int32_t> reply) {
  reply(askFennel([&](FennelInterface& fennel) {
    // An unknown peer, a peer without an average and a refused request all give 0, so a client has
    // to read 0 as "no value" and not as a signal strength.
    const auto* peer = fennel.peers().find(WiFiAddress::fromMacAddress(address));
    return peer != nullptr ? peer->averageRSSI().value_or(0) : 0;
  }));
}

void RequestDispatcher::queryPeers(Reply<PeerlinkError> reply) {
  // The interface gets the reply itself, because it is the one to answer. `std::exchange` leaves
  // an empty reply behind, and that happens only when the body runs.
  const auto code =
      usingFennelInterface([&](FennelInterface& fennel) { fennel.queryPeers(session_, std::exchange(reply, {})); });
  // After a refusal or without an interface the body never ran, so the reply is still here to
  // carry the code. After success it belongs to the interface and must not be called again.
  if (code != PeerlinkError::success) reply(code);
}

void RequestDispatcher::queryFennelStatistics(Reply<Dictionary> reply) {
  reply(askFennel([](FennelInterface& fennel) {
    // The driver may have no record to give; the client then gets the same empty dictionary as
    // without an interface.
    const auto record = fennel.driver().statistics();
    return record ? FennelStatistics::driverKeyedDictionary(*record) : Dictionary{};
  }));
}

void RequestDispatcher::queryFennelLowLatencyStatistics(Reply<Dictionary> reply) {
  reply(askFennel([](FennelInterface& fennel) { return fennel.lowLatencyStatisticsDictionary(); }));
}

void RequestDispatcher::queryVidcastConnectivity(hopkit::FennelTrafficRegistrationConfiguration configuration,
                                                 Reply<std::int32_t> reply) {
  takeRequest();
  // The reply is an error number and not a `PeerlinkError`, so this method makes the checks of
  // `usingFennelInterface` itself. A refusal gives 22, while a missing interface or the identifier
  // of another service gives 102.
  if (!mayUse(fennelMain())) return reply(platform::errors::invalidArgument);
  auto* fennel = controller_.fennelInterface();
  if (fennel == nullptr || configuration.uniqueIdentifier != hopkit::services::vidcastConnectivity) {
    return reply(platform::errors::operationNotSupported);
  }
  reply(fennel->queryVidcastConnectivity(WiFiAddress::fromMacAddress(configuration.peerAddress)));
}

// Neither link

void RequestDispatcher::queryActiveServiceUniqueIdentifiers(
    Reply<std::vector<hopkit::FennelTrafficRegistrationService>> reply) {
  takeRequest();
  // Asks for the peer-to-peer queue, where the coordinator is used. No interface is needed, so the
  // query works with both links off and then gives an empty list.
  if (!mayUse(p2pMain())) return reply({});
  // The set drops duplicates: two registrations of one service with different peers give one
  // identifier. It also puts the reply in order.
  std::set<hopkit::FennelTrafficRegistrationService> services;
  for (const auto& registration : controller_.activityCoordinator().activeTrafficRegistrations()) {
    services.insert(registration.uniqueIdentifier);
  }
  reply({services.begin(), services.end()});
}

void RequestDispatcher::dump(std::vector<std::string>, std::int64_t, Reply<PeerlinkError> reply) {
  // The arguments are not read and the answer is the same on every endpoint, but the request still
  // uses up the session.
  takeRequest();
  reply(PeerlinkError::invalidRequest);
}

}  // namespace peerlink
