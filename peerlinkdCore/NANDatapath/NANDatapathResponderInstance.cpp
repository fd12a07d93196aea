#include "peerlinkdCore/NANDatapath/NANDatapathResponderInstance.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/Driver/NANWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANLink/NANLink.h"

namespace peerlink::NANDatapath {
namespace {

using PublisherDelegate = hopkit::WiFiAwarePublisherMsgportDelegate;

/// Gives the answer to a request that the publish accepts. The daemon can supply an address and a key, but it cannot
/// mend a schedule.
Status statusForHostAssist(NANDataHostAssistRequest::Reason reason) {
  using enum NANDataHostAssistRequest::Reason;
  if (reason == ndiMissing || reason == pmkMissing || reason == ndiAndPMKMissing) return Status::accepted;
  return reason == ndcAvailabilityMismatch ? Status::continued : Status::rejected;
}

}  // namespace

ResponderInstance::ResponderInstance(NANDatapathTable& table, ResponseConfiguration configuration,
                                     std::weak_ptr<Publisher> publisher)
    : NANDatapathInstance{table,
                          {.identifier = configuration.identifier(),
                           .peerManagementAddress = configuration.initiatorManagementAddress,
                           .serviceType = configuration.serviceType,
                           .ndiKind = ndiKindFor(providesInternet(configuration.internetSharingConfiguration),
                                                 configuration.serviceType),
                           .logCategory = LogCategory::datapathResponder,
                           .firstState = State::requestReceived,
                           .waitingState = State::waitingToReestablish}},
      configuration_{std::move(configuration)},
      publisher_{std::move(publisher)} {
  logger.logInfo("Created {}", *this);
  logger.log("{} was started", *this);
}

ResponderInstance::~ResponderInstance() { logger.logInfo("Destroyed {}", *this); }

std::string ResponderInstance::description() const {
  return fmt::format("NANDatapathResponder [{}] <To: {}> {}", configuration_.instanceID,
                     configuration_.initiatorDataAddress, configuration_.serviceName.string());
}

bool ResponderInstance::isPublisherActive() const {
  const auto publisher = publisher_.lock();
  return publisher && publisher->isActive();
}

// The handshake

void ResponderInstance::takeRequest(ResponseConfiguration answer,
                                    const std::optional<InterfaceIdentifier>& initiatorIdentifier) {
  logger.log("{} received a new datapath request from {}", *this, answer.initiatorDataAddress);
  configuration_ = std::move(answer);
  initiatorInterfaceIdentifier_ = initiatorIdentifier;
  table_.driverHolds(identifier());
  enter(State::requestReceived);
}

void ResponderInstance::handle(const NANDatapathEvent& event) {
  nanMain().assertCurrent();
  std::visit(Overloaded{[this](const NANDataRequestReceivedEvent& request) { logUnexpected(request); },
                        [this](const NANDataResponseReceivedEvent& response) { logUnexpected(response); },
                        [this](const auto& expected) { receive(expected); }},
             event);
}

void ResponderInstance::receive(const NANDataHostAssistRequest& request) {
  if (!isPublisherActive()) {
    logger.logError("{} cannot accept host assist request because the associated publisher is no longer active", *this);
    return stop();
  }
  if (traitsOf(state()).phase != Phase::handshake) {
    return logger.logError("{} ignoring host assist request when {}", *this, state());
  }
  if (configuration_.status == Status::accepted) configuration_.status = statusForHostAssist(request.reason);
  logger.log("{} received host assist request for {}. Responding with {}", *this, request.reason,
             configuration_.status);
  attempt("sending datapath response failed", [&] {
    try {
      discoveryInterface_.driver().respondToDatapath(configuration_);
      enter(State::responding);
    } catch (const WiFiError& error) {
      if (!isTransient(error)) throw;
      // The driver still waits for the answer.
      scheduleInThisState(busyDriverRetryDelay, [this, request] { receive(request); });
    }
  });
}

void ResponderInstance::receive(const NANDataManagementFrameTransferCompleteEvent& report) {
  if (state() != State::responding || report.frameType != NANActionFrameSubtype::datapathResponse) {
    return logTransferStatus(report);
  }
  if (report.status == NANTransferCompleteStatus::success) return enter(State::confirmationWait);
  logger.logError("{} failed to send datapath response, with status {}, for retry #{}", *this, report.status,
                  retryCount());
  giveUpResponse();
}

/// A response is never repeated. The initiator repeats its request instead.
void ResponderInstance::giveUpResponse() {
  if (isPublisherActive()) {
    logger.logError("{} is being terminated because response retries exceeded", *this);
  } else {
    logger.logError("{} cannot retry response because the associated publisher is no longer active", *this);
  }
  stop();
}

void ResponderInstance::receive(const NANDataConfirmReceivedEvent& confirm) {
  logger.log("{} received datapath confirmation with status {}", *this, confirm.status);
}

void ResponderInstance::receive(const NANDataEstablishedEvent& established) {
  if (isEnding()) return;
  const auto& address = established.initiatorDataAddress;
  logger.log("{} datapath established with {}", *this, address);
  if (configuration_.status == Status::rejected) {
    logger.logError(
        "Established the datapath to {} [{}] even though we did not accept it in the datapath response. Force "
        "terminating it now",
        address, established.datapathID);
    return stop();
  }
  enter(State::established);
  neighborEntry_.set(address, initiatorInterfaceIdentifier_);
  const auto publisher = publisher_.lock();
  if (publisher) publisher->disableFastDiscovery();
  // An interface that has just gone has no index. The datapath is established again when the interface is back.
  const auto interfaceIndex = localDataInterface().interfaceIndex();
  if (!confirmedHandle_ && interfaceIndex != 0) {
    confirmedHandle_ = {established.datapathID, address.macAddressObject(neighborEntry_.peer().linkLocalAddress)};
    if (publisher) {
      publisher->client().call<&PublisherDelegate::publishDataConfirmed>(
          *confirmedHandle_, interfaceIndex, clientDatapathInfo(configuration_.initiatorServiceInfo));
    }
  }
  auto* policy = requesterPolicy();
  if (policy == nullptr || !isEstablished()) return;  // A client inside the daemon may have stopped the datapath.
  policy->addProvider(peerManagementAddress(), key(), identifier());  // A repeated request may have another key.
}

void ResponderInstance::receive(const NANDataTerminationEvent& end) {
  switch (state()) {
    case State::responding:
      logEarlyTermination(end);
      return giveUpResponse();
    case State::waitingToReestablish:
      return logIgnoredTermination(end);
    case State::terminating:
      return datapathWasTerminated(Reason::userRequested, "peer request");
    default:
      return datapathWasTerminated(Reason::chipFailure, "peer request");
  }
}

void ResponderInstance::timedOut(TimeInterval elapsed) {
  switch (state()) {
    case State::responding:
      logger.logError("{} did not get the datapath response acknowledgement for {}, retry #{}", *this, elapsed,
                      retryCount());
      return giveUpResponse();
    case State::waitingToReestablish:
      return datapathWasTerminated(Reason::timedOut, fmt::format("timed out waiting to re-establish for {}", elapsed));
    default:
      logger.logError("{} will be terminated because waiting after {} for {}", *this,
                      state() == State::requestReceived ? "request received" : "responding", elapsed);
      return stop();
  }
}

// The end

void ResponderInstance::terminate(Reply<PeerlinkError> reply) {
  terminationHandlers_.push_back(std::move(reply));
  stop();
}

/// The client of a publish is always given the reason `userRequested`. It is told before the publish drops the
/// responder, because the provider policy looks the handle up there.
void ResponderInstance::tellTerminated(Reason) {
  if (const auto publisher = std::exchange(publisher_, {}).lock()) {
    publisher->client().call<&PublisherDelegate::publishDataTerminated>(
        confirmedHandle_.value_or(clientIdentifier(identifier())), Reason::userRequested);
    publisher->removeDatapathResponder(identifier());
  }
  for (auto& reply : std::exchange(terminationHandlers_, {})) reply(PeerlinkError::success);
}

// Internet sharing

InternetSharingAutomaticRequesterPolicy* ResponderInstance::requesterPolicy() const {
  const auto& sharing = configuration_.internetSharingConfiguration;
  const auto* requester = sharing ? std::get_if<NANPublish::AutomaticInternetRequester>(&*sharing) : nullptr;
  return requester != nullptr ? requester->policy.get() : nullptr;
}

/// A requester of internet sends its statistics to the provider in a keep-alive. They outlive its datapath, so their
/// number has a limit of its own.
void ResponderInstance::handleOutOfBandFrame(const NANGenericServiceProtocol& frame) {
  const auto& reported = frame.customAttributes().internetSharingStatistics;
  auto& statistics = discoveryInterface_.internetSharingStatistics;
  if (reported && statistics && providesInternet(configuration_.internetSharingConfiguration)) {
    auto& requesters = statistics->requesters;
    if (requesters.size() < NANDatapathTable::mostResponders || requesters.contains(identifier())) {
      requesters.insert_or_assign(identifier(), *reported);
    }
    statistics->status = NANInternetSharingStatistics::Status::success;
  }
  NANDatapathInstance::handleOutOfBandFrame(frame);
}

void ResponderInstance::preferredChannelsDidChange() {
  if (auto* policy = requesterPolicy()) policy->reevaluatePolicy();
}

void ResponderInstance::unsatisfiablePolicy(std::string_view reason) {
  logger.logError("{} will terminate because of unsatisfiable policy: {}", *this, reason);
  stop();
}

void ResponderInstance::endInternetSharing() {
  if (auto* policy = requesterPolicy()) policy->removedProvider(peerManagementAddress(), identifier());
}

void ResponderInstance::addSharingStatus(StatisticsReport& report) const {
  if (const auto* policy = requesterPolicy())
    report.infraRelayOperationStatus = policy->isInternetDatapathEstablished();
}

}  // namespace peerlink::NANDatapath
