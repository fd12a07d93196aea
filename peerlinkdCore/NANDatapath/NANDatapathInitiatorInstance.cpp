/*
 * Runs the requesting side of a datapath as a state machine. start() sends the request, driver
 * events come in through handle() and go to the receive() overload for their type, and timedOut()
 * acts when a state has lasted too long. A sent request leads to responseWait and then to
 * established, while failed sends and early terminations come back through retryRequest() until
 * the retries are used up. The base class ends the datapath and calls tellTerminated() here, which
 * empties the list of clients before it tells them. Work that depends on being established checks
 * the state again after calls to clients, since such a call can stop the datapath.
 */
#include "peerlinkdCore/NANDatapath/NANDatapathInitiatorInstance.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/NAN/NANTimeouts.h"
#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"
#include "peerlinkdCore/NANDatapath/NANDatapathTable.h"
#include "peerlinkdCore/NANLink/NANDriverSettings.h"
#include "peerlinkdCore/NANLink/NANLink.h"
#include "peerlinkdCore/NANLink/NANPeerTable.h"

namespace peerlink::NANDatapath {
namespace {

using hopkit::PeerlinkInternetSharingPolicy;

/// A request or a confirmation is repeated at most this often.
constexpr int mostRetries = 3;

/// Identifies the publish, and the information that it announced when the datapath was requested.
auto publishOf(const Configuration& request) {
  // The tuple holds references into `request`, so it must not outlive it. The update indicator is
  // part of the comparison, so a publish that has changed its information since does not count as
  // the same one.
  return std::tie(request.serviceName, request.responderPublishID, request.responderManagementAddress,
                  request.responderPublicKey, request.responderUpdateIndicator);
}

/// Tells whether the peer of a datapath has proved all that a client asks of it.
bool provesAsMuch(const std::optional<SecurityConfiguration>& held, const std::optional<SecurityConfiguration>& asked) {
  // A request without security, or with a key from agreement, is met by whatever the datapath
  // holds, so `held` is not looked at.
  if (!asked || asked->keyOrigin == KeyOrigin::agreement) return true;
  // Two clients can bring different keys, so the whole configurations are compared here and not
  // just their origins.
  if (asked->keyOrigin == KeyOrigin::client) return held == asked;
  // For the remaining origins the same origin is enough, but a datapath without security does not
  // meet them.
  return held && held->keyOrigin == asked->keyOrigin;
}

/// Tells whether the publisher has heard where a client listens, if that client wants it to.
bool tellsAsMuch(const NANGenericServiceProtocol& held, const NANGenericServiceProtocol& asked) {
  // As soon as one of the three is set, all three must match. If a client asks for port 5000 alone
  // and the datapath announced port 5000 with a transport protocol, the answer is false, because
  // the unset protocol differs from the set one.
  if (!asked.port && !asked.transportProtocol && !asked.serviceName) return true;
  return held.port == asked.port && held.transportProtocol == asked.transportProtocol &&
         held.serviceName == asked.serviceName;
}

}  // namespace

NDIKind ndiKindOf(const Configuration& configuration) {
  // Only the requester alternative counts as sharing. A provider passes false, just like a
  // datapath without any sharing, and its kind then follows from the service type.
  const auto& sharing = configuration.internetSharingConfiguration;
  return ndiKindFor(sharing && std::holds_alternative<InternetRequester>(*sharing), configuration.serviceType);
}

// The base class is initialized before the members, so the identity is read from `configuration`
// before the last line moves it away. Keep it that way: code in the base initializer must not read
// configuration_, which does not exist yet at that point.
InitiatorInstance::InitiatorInstance(NANDatapathTable& table, Configuration configuration)
    : NANDatapathInstance{table,
                          {.identifier = configuration.identifier(),
                           .peerManagementAddress = configuration.responderManagementAddress,
                           .serviceType = configuration.serviceType,
                           .ndiKind = ndiKindOf(configuration),
                           .logCategory = LogCategory::datapathInitiator,
                           .firstState = State::initialized,
                           .waitingState = State::waitingToRequest}},
      configuration_{std::move(configuration)} {
  logger.logInfo("Created {}", *this);
}

InitiatorInstance::~InitiatorInstance() { logger.logInfo("Destroyed {}", *this); }

std::string InitiatorInstance::description() const {
  // Until a response or an established event has brought the responder's data address, the
  // management address stands in for it, so the same datapath can appear in the log under two
  // addresses.
  return fmt::format("NANDatapathInitiator [{}] <To: {}: {}> {}", configuration_.instanceID,
                     responderDataAddress_.value_or(peerManagementAddress()), configuration_.responderPublishID,
                     configuration_.serviceName);
}

// The handshake

void InitiatorInstance::start() {
  nanMain().assertCurrent();
  // Returning here is no failure. The datapath stays in initialized, and timedOut() tries again
  // later or gives up after setupTimeout.
  if (state() != State::initialized || table_.isNegotiatingWith(peerManagementAddress())) return;
  discoveryInterface_.ensureEnabled();
  // This must come before the state changes: if it throws, the datapath is still in initialized
  // and the caller decides what happens to it.
  table_.requestAtDriver(configuration_);
  enter(State::requested);
  logger.log("{} was started", *this);
  tellStarted(msgportClientProxy);
}

// For starts that come from a timer or an event, where nobody could catch the error. Even a
// transient error ends the datapath here, whereas attempt() would wait and try again.
void InitiatorInstance::startOrTerminate(std::string_view failure, Reason reason) {
  try {
    start();
  } catch (const WiFiError& error) {
    datapathWasTerminated(reason, fmt::format("{}: {}", failure, error));
  }
}

void InitiatorInstance::retryRequest() {
  // Counts 0, 1 and 2 send again and become 1, 2 and 3; at 3 the datapath is stopped. Transient
  // driver errors use up the same limit, because attempt() raises the count when it moves to
  // waitingToRequest.
  if (retryCount() >= mostRetries) {
    logger.logError("{} is being terminated because request retries exceeded", *this);
    return stop();
  }
  // Making the interface is part of the attempted operation, so its errors get the same treatment
  // as those of the request itself.
  const auto request = [this] {
    // A driver that was busy after a reset may have refused to make the interface anew.
    discoveryInterface_.secondaryInterfaces().ensureNDI(ndiKindOf(configuration_));
    table_.requestAtDriver(configuration_);
  };
  // After a failure attempt() has already moved the datapath to waitingToRequest or ended it.
  // Entering requested then would undo that, so nothing more may happen here.
  if (attempt("requesting datapath start failed", request)) enter(State::requested, retryCount() + 1);
}

/// The driver asks an initiator for help only when it cannot accept the response, so the answer is always a rejection.
void InitiatorInstance::sendConfirmation(int retryCount) {
  const auto confirm = [this] {
    discoveryInterface_.driver().confirmDatapath(
        {configuration_.instanceID, configuration_.initiatorDataAddress, Status::rejected});
  };
  // The count is stored with the state, where the transfer report and the timeout find it. The
  // parameter hides the method of the same name, so this is the count of the confirmation and not
  // the one of the state being left.
  if (attempt("sending datapath confirmation failed", confirm)) enter(State::confirming, retryCount);
}

void InitiatorInstance::retryConfirmation() {
  // Host assistance starts at 0, so the confirmation is sent with counts 0, 1, 2 and 3, and the
  // next failure ends the datapath. It ends at once, without passing through stop() and the
  // terminating state.
  if (retryCount() >= mostRetries) return datapathWasTerminated(Reason::timedOut, "confirmation retries exceeded");
  sendConfirmation(retryCount() + 1);
}

void InitiatorInstance::handle(const NANDatapathEvent& event) {
  nanMain().assertCurrent();
  // The two named events belong to the responder's side. The other types fall to the generic
  // lambda, so a new event type does not compile until it has a receive() overload or a lambda of
  // its own.
  std::visit(Overloaded{[this](const NANDataRequestReceivedEvent& request) { logUnexpected(request); },
                        [this](const NANDataConfirmReceivedEvent& confirm) { logUnexpected(confirm); },
                        [this](const auto& expected) { receive(expected); }},
             event);
}

void InitiatorInstance::receive(const NANDataManagementFrameTransferCompleteEvent& report) {
  // A report counts only if its frame type fits the current state. A late report, such as one for
  // a request after the response has already come, is logged and changes nothing.
  const bool isRequest = state() == State::requested && report.frameType == NANActionFrameSubtype::datapathRequest;
  const bool isConfirmation =
      state() == State::confirming && report.frameType == NANActionFrameSubtype::datapathConfirm;
  if (!isRequest && !isConfirmation) return logTransferStatus(report);
  // This holds for a rejection that was sent as well: the datapath then waits in responseWait
  // until the driver reports the termination or the time limit stops it.
  if (report.status == NANTransferCompleteStatus::success) return enter(State::responseWait);
  logger.logError("{} failed to send datapath {}, with status {}, for retry #{}", *this,
                  isRequest ? "request" : "confirmation", report.status, retryCount());
  if (isConfirmation) return retryConfirmation();
  // The pause grows with the count: none at 0, two seconds at 2. The timer belongs to this state,
  // so a response or termination that changes the state in the meantime cancels the retry. A
  // confirmation is repeated without a pause.
  scheduleInThisState(std::chrono::seconds{retryCount()}, [this] { retryRequest(); });
}

void InitiatorInstance::receive(const NANDataResponseReceivedEvent& response) {
  if (isEnding() || isEstablished()) return;  // An established datapath has had its response.
  const auto* extension = NANAttribute::first<NANAttribute::DatapathExtension>(response.attributes);
  // The extension is preferred to the plain attribute, because it also carries the interface
  // identifier and the status.
  const auto* attribute =
      extension != nullptr ? extension : NANAttribute::first<NANAttribute::Datapath>(response.attributes);
  if (extension != nullptr) responderInterfaceIdentifier_ = extension->interfaceIdentifier;
  if (attribute != nullptr) {
    responderServiceInfo_ = attribute->serviceInfo;
    responderDataAddress_ = attribute->responderDatapathInterfaceAddress;
  }
  // The address from the event only fills a gap. If both are there and differ, the one from the
  // attributes is kept for now, and the established event replaces it later.
  if (!responderDataAddress_) responderDataAddress_ = response.responderDataAddress;
  if (responderDataAddress_ != response.responderDataAddress) {
    logger.logError("{}: bad responder data address in the event {} compared to attributes {}", *this,
                    response.responderDataAddress, *responderDataAddress_);
  }
  // This is done whatever status the response carries, since the status is only logged. The
  // driver's established or termination event decides the outcome, and entering the state again
  // restarts its time limit.
  enter(State::responseWait);
  const auto status = extension != nullptr ? extension->typeAndStatus.status() : std::nullopt;
  logger.log("{} received datapath response with status {} from responder data address: {}", *this,
             status ? textOf(*status) : "Unknown", *responderDataAddress_);
}

void InitiatorInstance::receive(const NANDataEstablishedEvent& established) {
  if (isEnding()) return;
  logger.log("{} datapath established with {}", *this, established.responderDataAddress);
  if (responderDataAddress_ && responderDataAddress_ != established.responderDataAddress) {
    logger.logError("{} got an updated responder data address {}", *this, established.responderDataAddress);
  }
  // The address in this event wins over the one from the response. It must be set before the
  // clients are told, because tellConfirmed() reads it without a check.
  responderDataAddress_ = established.responderDataAddress;
  enter(State::established);
  // The callback is taken out before it is called, so tellTerminated() cannot later report a
  // failure for a datapath that had been established.
  if (const auto tell = std::exchange(tellSubscribe, {})) tell(true);
  // The flag stays set for the life of the datapath, so establishing it again after a reset does
  // not begin the sharing a second time.
  if (!std::exchange(isInternetSharingRequested_, true)) beginInternetSharing();
  if (isEstablished()) sendEstablishToClient();  // The sharing policy may have stopped the datapath.
}

void InitiatorInstance::receive(const NANDataTerminationEvent& end) {
  switch (state()) {
    case State::initialized:
      return startOrTerminate("got early termination and restart failed", end.reason);
    case State::requested:
    case State::confirming:
      // Entering the state anew drops a retry that a failed transfer report may have scheduled,
      // which would otherwise send a second request. The count is kept, so terminations and failed
      // sends share one limit.
      enter(State::requested, retryCount());
      logEarlyTermination(end);
      return retryRequest();
    case State::responseWait:
      // Once the request has been sent successfully, a termination is final and no retry follows.
      return datapathWasTerminated(Reason::chipFailure, "peer request");
    case State::established:
      // Only a provider can get a policy other than `off` here. Its clients then hear first which
      // need of the peer was unmet, and after that that the datapath has ended.
      if (const auto policy = tellUnmetSharingPolicy(); policy != PeerlinkInternetSharingPolicy::off) {
        return datapathWasTerminated(Reason::internetSharingFailure, fmt::format("internet sharing failed {}", policy));
      }
      return datapathWasTerminated(Reason::userRequested, "peer request");
    case State::terminating:
      return datapathWasTerminated(Reason::userRequested, "user request");
    default:
      // Ending the datapath here would defeat a pending retry. After a reset of the peer, for
      // example, the base class terminates at the driver and enters waitingToRequest, and the
      // event that results from it may arrive in that state.
      return logIgnoredTermination(end);
  }
}

void InitiatorInstance::receive(const NANDataHostAssistRequest& request) {
  if (isEnding()) return;
  logger.log("{} received datapath host assist for {}. Responding with {}", *this, request.reason, Status::rejected);
  sendConfirmation(0);
}

// Supervision

void InitiatorInstance::handleOutOfBandFrame(const NANGenericServiceProtocol& frame) {
  // In initialized no request has been made, so there is nothing to terminate as the base class
  // would. The reset is taken as an occasion to start instead.
  if (state() == State::initialized && frame.hasCustomFlag(NANCustomAttributes::Flag::watchdogResetTriggered)) {
    return startOrTerminate("start request after peer watchdog failed");
  }
  NANDatapathInstance::handleOutOfBandFrame(frame);
}

void InitiatorInstance::peerMayBeFree() {
  // This goes through the ordinary supervision, so the time limit of the state still applies. If
  // the datapath has not been in its state for longer than that, nothing is sent yet.
  if (traitsOf(state()).phase == Phase::absent) monitorDatapath();
}

void InitiatorInstance::monitorDatapath() {
  const auto* peer = discoveryInterface_.peers().find(peerManagementAddress());
  if (isEstablished() && clientWantsPeerRSSIUpdates_ && peer != nullptr && peer->lastBeacon) {
    // The clamp works on 64 bits, so the cast to 32 bits cannot change the value.
    const auto dBm = std::clamp<std::int64_t>(peer->lastBeacon->rssi.value, INT32_MIN, INT32_MAX);
    for (const auto& client : allClients()) {
      client.call<&Delegate::datapathUpdatedPeerRSSI>(static_cast<std::int32_t>(dBm));
    }
  }
  // This comes last because it may end the datapath, and the clients should get their update
  // before that.
  NANDatapathInstance::monitorDatapath();
}

void InitiatorInstance::timedOut(TimeInterval elapsed) {
  // The base class calls this only after the state's limit has passed, and never for established
  // or terminating, which it handles itself.
  const bool isPeerBusy = table_.isNegotiatingWith(peerManagementAddress());
  switch (state()) {
    case State::initialized:
      if (!isPeerBusy) return startOrTerminate("start request failed");
      // `elapsed` counts from the last time the state was entered, so this limits the wait for the
      // busy peer and not the age of the datapath.
      if (elapsed > setupTimeout) datapathWasTerminated(Reason::timedOut, "timed out waiting to request datapath");
      return;
    case State::waitingToRequest:
      // A re-created data interface may have a new address, and the address is part of the datapath's identifier.
      if (localDataInterface().macAddress.get() != configuration_.initiatorDataAddress) {
        return datapathWasTerminated(Reason::chipFailure, "its local data address has changed");
      }
      if (!isPeerBusy) {
        logger.log("{} will attempt to retry request since its been {} in {}", *this, elapsed, state());
        // The count is carried over and not reset. After a transient error at count 2 the datapath
        // waits with 3, so this retry stops it instead of sending again.
        enter(State::requested, retryCount());
        return retryRequest();
      }
      if (elapsed > setupTimeout) datapathWasTerminated(Reason::timedOut, "timed out while waiting to send request");
      return;
    case State::requested:
      logger.logError("{} did not get the datapath request acknowledgement for {}, retry #{}", *this, elapsed,
                      retryCount());
      return retryRequest();
    case State::confirming:
      logger.logError("{} did not get the datapath confirmation acknowledgement for {}, retry #{}", *this, elapsed,
                      retryCount());
      return retryConfirmation();
    default:
      logger.logError("{} will be terminated because no response was received for {}", *this, elapsed);
      // In responseWait the request is not repeated: the frame was sent, and only the answer is
      // missing.
      return stop();
  }
}

// The clients

/// A shared datapath ends with any of its clients, so nobody joins that of another user. A datapath outlives the
/// absence of its interface, but a further client could not be told which interface to use.
bool InitiatorInstance::canServe(const Configuration& request) const {
  // A datapath of a higher service type also serves a lower one. A request without internet
  // sharing may join a datapath that has it, but one that asks for sharing needs exactly the same
  // configuration.
  return isEstablished() && configuration_.userID == request.userID && localDataInterface().interfaceIndex() != 0 &&
         publishOf(configuration_) == publishOf(request) && configuration_.serviceType >= request.serviceType &&
         configuration_.initiatorDataAddress == request.initiatorDataAddress &&
         (!request.internetSharingConfiguration ||
          configuration_.internetSharingConfiguration == request.internetSharingConfiguration) &&
         tellsAsMuch(configuration_.serviceSpecificInfo, request.serviceSpecificInfo) &&
         provesAsMuch(configuration_.securityConfiguration, request.securityConfiguration);
}

void InitiatorInstance::attach(const Proxy<Delegate>& client) {
  attachedClientProxies_.push_back(client);
  // A client that joins late gets the two calls in the same order as the first client. The state
  // is checked only after the first call, because the client may stop the datapath during it.
  tellStarted(client);
  if (isEstablished()) tellConfirmed(client);
}

// The result is a copy with the first client in front, so a client that changes the list during a
// call does not disturb the caller's loop.
std::vector<Proxy<InitiatorInstance::Delegate>> InitiatorInstance::allClients() const {
  auto clients = attachedClientProxies_;
  clients.insert(clients.begin(), msgportClientProxy);
  return clients;
}

std::optional<IPv6Address> InitiatorInstance::announcedLinkLocalAddress() const {
  // Without an identifier from the responder the clients get no link-local address, even though
  // the neighbor entry is there to be asked.
  return responderInterfaceIdentifier_ ? std::optional{neighborEntry_.peer().linkLocalAddress} : std::nullopt;
}

/// A datapath that is established again after a reset is confirmed again only if the peer's addresses have changed.
void InitiatorInstance::sendEstablishToClient() {
  // The entry must be set before the clients are told, because the link-local address that they
  // receive is read from it.
  if (!neighborEntry_.set(*responderDataAddress_, responderInterfaceIdentifier_)) return;
  for (const auto& client : allClients()) {
    if (isEstablished()) tellConfirmed(client);  // A client inside the daemon may stop the datapath during its call.
  }
}

void InitiatorInstance::tellStarted(const Proxy<Delegate>& client) const {
  client.call<&Delegate::datapathStarted>(configuration_.instanceID,
                                          configuration_.initiatorDataAddress.macAddressObject(),
                                          localDataInterface().interfaceIndex());
}

void InitiatorInstance::tellConfirmed(const Proxy<Delegate>& client) const {
  // Low-latency clients first get the control address: the peer's management address together with
  // the index of the discovery interface, not of the data interface.
  if (serviceType() == ServiceType::lowLatency) {
    client.call<&Delegate::datapathReceivedControlDataAddress>(
        peerManagementAddress().macAddressObject(announcedLinkLocalAddress()),
        clientDatapathInfo(responderServiceInfo_), discoveryInterface_.interfaceIndex());
  }
  client.call<&Delegate::datapathConfirmed>(responderDataAddress_->macAddressObject(announcedLinkLocalAddress()),
                                            clientDatapathInfo(responderServiceInfo_));
}

void InitiatorInstance::tellTerminated(Reason reason) {
  if (const auto tell = std::exchange(tellSubscribe, {})) tell(false);
  // The clients are copied and the members emptied before the calls. A further call of this method
  // therefore no longer reaches them, and the first reason given is the one that they keep.
  const auto clients = allClients();
  msgportClientProxy = {};
  attachedClientProxies_.clear();
  for (const auto& client : clients) client.call<&Delegate::datapathTerminated>(reason);
}

void InitiatorInstance::setWantsPeerRSSIUpdates(bool wantsUpdates, Reply<PeerlinkError> reply) {
  nanMain().assertCurrent();
  // All clients get the updates, so one of several cannot switch them off.
  if (wantsUpdates || attachedClientProxies_.empty()) clientWantsPeerRSSIUpdates_ = wantsUpdates;
  reply(PeerlinkError::success);
}

void InitiatorInstance::reportIssue(const hopkit::WiFiAwareDataSessionIssueReport& report) {
  nanMain().assertCurrent();
  // The identifier below needs the responder's data address, which is certain to be known once the
  // datapath is established.
  if (!isEstablished()) return;
  logger.logError("{} got an issue report: {}", *this, report);
  discoveryInterface_.triggerLogsnare(
      fmt::format("{} - Glitch {}", NANPeerServiceIdentifier{configuration_.instanceID, *responderDataAddress_},
                  report.rtpSequenceNumber ? std::to_string(*report.rtpSequenceNumber) : ""));
}

void InitiatorInstance::generateStatisticsReport(Reply<hopkit::CodeAnd<StatisticsReport>> reply) {
  // The address is the only condition, and a response already sets it, so a report can be
  // requested before the datapath is established.
  if (responderDataAddress_) return reply(statisticsReport(*responderDataAddress_));
  logger.logError(
      "Unable to generate a data session statistics because the datapath referenced doesn't exist or isn't established "
      "yet");
  reply({PeerlinkError::invalidHandle, std::nullopt});
}

// Internet sharing

/// A datapath that requests internet is described to its client as if it were an infrastructure network.
void InitiatorInstance::generateCurrentNetworkRecord(Reply<hopkit::CodeAnd<platform::Dictionary>> reply) {
  nanMain().assertCurrent();
  if (!needsDataLink() || !responderDataAddress_) return reply({PeerlinkError::invalidHandle, std::nullopt});
  const auto& settings = discoveryInterface_.settings();
  const auto secondary = settings.secondaryChannel.get();
  // A secondary channel of zero counts as not set, and the primary channel is reported in its
  // place.
  const ChannelInformation channel{secondary != Channel::zero ? secondary : settings.primaryChannel.get()};
  reply({PeerlinkError::success,
         WlanCtlDriver::scanResultDictionary({configuration_.serviceName.string(), *responderDataAddress_, channel})});
}

InternetSharingAutomaticProviderPolicy* InitiatorInstance::providerPolicy() const {
  const auto& sharing = configuration_.internetSharingConfiguration;
  // The result is null without sharing, for a requester, and for a provider that has no policy, so
  // callers must check it. The pointer is borrowed from configuration_.
  const auto* provider = sharing ? std::get_if<AutomaticInternetProvider>(&*sharing) : nullptr;
  return provider != nullptr ? provider->policy.get() : nullptr;
}

void InitiatorInstance::beginInternetSharing() {
  // The two roles exclude each other: a requester asks for internet over this datapath, while a
  // provider registers the peer with its policy.
  if (needsDataLink()) return startRequestingInternet();
  auto* policy = providerPolicy();
  if (policy == nullptr) return;
  if (policy->addRequester(peerManagementAddress(), key(), identifier())) {
    logger.logInfo("{} is an internet provider with a valid requester {} requiring internet", *this,
                   peerManagementAddress());
  }
}

void InitiatorInstance::startRequestingInternet() {
  // Both callbacks hold a plain `this`. They rely on the session being a member that
  // endInternetSharing() stops when the datapath ends.
  const auto failed = [this](const WiFiError& error) {
    logger.logError("{} internet sharing on {} failed because {}", *this, localDataInterface(), error);
    stop();
  };
  // The start time is captured when the callback is made, so the delay runs from just before the
  // request until it is satisfied. Without a policy reason neither the statistics nor the relay
  // status are set.
  const auto satisfied = [this, startTime = now()] {
    if (!internetSharingPolicyReason) return;
    requesterStatistics_ = {.dhcpDelay = now() - startTime, .policy = *internetSharingPolicyReason};
    logger.logInfo("DHCP took {:.2f} seconds", requesterStatistics_->dhcpDelay.fractionalSeconds());
    discoveryInterface_.settings().infraRelayStatus.set(
        {.role = InternetSharingActivity::Role::requester, .status = true});
  };
  sharingSession_.startRequesting(failed, satisfied);
}

void InitiatorInstance::takeInternetSharingStatistics(NANGenericServiceProtocol& keepAlive) {
  if (!requesterStatistics_) return;  // Another datapath with the peer may have put its own into the keep-alive.
  // Taking the statistics out clears them, so they go into a single keep-alive.
  keepAlive.modifyCustomAttributes().internetSharingStatistics = std::exchange(requesterStatistics_, std::nullopt);
}

// The base class calls this at every end, even if beginInternetSharing() has never run, so neither
// call may depend on an earlier start.
void InitiatorInstance::endInternetSharing() {
  sharingSession_.stop();
  if (auto* policy = providerPolicy()) policy->removedRequester(peerManagementAddress(), identifier());
}

void InitiatorInstance::addSharingStatus(StatisticsReport& report) const {
  const auto* policy = providerPolicy();
  if (policy == nullptr) return;
  report.infraRelayRequestersCount = policy->satisfiedRequesterCount();
  report.infraRelayOperationStatus = policy->satisfiedRequesterCount() > 0;
}

PeerlinkInternetSharingPolicy InitiatorInstance::tellUnmetSharingPolicy() const {
  const auto* policy = providerPolicy();
  const auto value =
      policy != nullptr ? clientPolicy(policy->policyFor(peerManagementAddress())) : PeerlinkInternetSharingPolicy::off;
  if (value == PeerlinkInternetSharingPolicy::off) return value;
  for (const auto& client : allClients()) client.call<&Delegate::datapathUpdatedInternetSharingPolicy>(value);
  return value;
}

void InitiatorInstance::unsatisfiablePolicy(std::string_view reason) {
  logger.logError("{} is unsatisfiable, will terminate because {}", *this, reason);
  // If a need is unmet, the clients are told of the sharing failure before stop(). Otherwise they
  // would hear the reason that stop() leads to, which can be a plain user request.
  const auto policy = isEstablished() ? tellUnmetSharingPolicy() : PeerlinkInternetSharingPolicy::off;
  if (policy != PeerlinkInternetSharingPolicy::off) {
    logger.logError("{} terminating because of unsatisfiable internet sharing policy {}", *this, policy);
    tellTerminated(Reason::internetSharingFailure);
  }
  stop();
}

}  // namespace peerlink::NANDatapath
