#include "standins/radiantd/ClientSession.h"

#include "frameworks/wavekit/Functions.h"
#include "platform/desktop/Seat.h"
#include "platform/sinks/TelemServerConnection.h"

namespace standins::radiantd {
namespace {

constexpr std::uint32_t wifiMetricsComponent = 67;
constexpr std::size_t largestMetric = 4096;

}  // namespace

ClientSession::ClientSession(DaemonMembers daemon, std::uint64_t number, const msgport::Peer& peer)
    : daemon_{daemon}, client_{number, peer.userID}, seesBSSIDs_{!locationServicesBlockBSSIDAccess(peer)} {}

Outcome ClientSession::refusalToEdit() const {
  if (authorization::isAdministrator(client_.userID)) return std::nullopt;
  return statusError(authorization::denied);
}

Outcome ClientSession::refusalToAssociate(const SSID& ssid) const {
  return daemon_.settings.mayJoin(client_.userID) || isInvitedTo(ssid) ? std::nullopt : refusalToEdit();
}

bool ClientSession::isInvitedTo(const SSID& ssid) const {
  return daemon_.autoJoin.hasInvited(client_.userID, ssid) && activeUser() == client_.userID;
}

void ClientSession::end() const {
  daemon_.joiner.cancelIf([&](const Join& join) { return join.ticket.client == client_; });
  daemon_.scanner.cancelIf([&](const JoinTicket& ticket) { return ticket.client == client_; });
  daemon_.anqp.cancel(client_);
}

void ClientSession::scan(ScanRequest request, Reply<std::vector<RdNetwork>> reply) {
  auto answer = [reply = std::move(reply), seesBSSIDs = seesBSSIDs_](Outcome outcome, auto networks) mutable {
    if (!seesBSSIDs) std::ranges::for_each(networks, removeBSSIDs);
    reply({std::move(outcome), std::move(networks)});
  };
  daemon_.scanner.scan(std::move(request), std::move(answer), {client_});
}

void ClientSession::queryANQPElements(RdNetwork network, std::int64_t maxAgeInNanoseconds, Reply<> reply) {
  // Whether an access point answers tells where the machine is.
  if (!seesBSSIDs_) return reply(outcomeOf(errors::notPermitted));
  daemon_.anqp.query(network, std::chrono::nanoseconds{maxAgeInNanoseconds}, std::move(reply), client_);
}

void ClientSession::associate(AssociationID association, AssociationRequest request, Reply<> reply) {
  if (const auto failure = refusalToAssociate(request.network.ssidData)) return reply(failure);
  const bool isInvited = isInvitedTo(request.network.ssidData);
  daemon_.joiner.begin({.ticket = {client_, association},
                        .userID = client_.userID,
                        .isByAdministrator = authorization::isAdministrator(client_.userID),
                        .isInvited = isInvited,
                        .request = std::move(request)},
                       std::move(reply));
}

void ClientSession::connectToTetherDevice(AssociationID association, RdTetherDevice device, bool remember,
                                          Reply<> reply) {
  if (const auto failure = refusalToAssociate()) return reply(failure);
  daemon_.joiner.begin({.ticket = {client_, association},
                        .userID = client_.userID,
                        .isByAdministrator = authorization::isAdministrator(client_.userID),
                        .request = {.remember = remember},
                        .phone = std::move(device)},
                       std::move(reply));
}

void ClientSession::cancelAssociation(AssociationID association) { daemon_.joiner.revoke({client_, association}); }

void ClientSession::disassociate(std::optional<SSID> onlyFrom) {
  if (const auto failure = refusalToAssociate()) {
    return logger.logError("Not disassociating for user {}: {}", client_.userID, failure->description);
  }
  if (onlyFrom && !daemon_.joiner.isSettledOn(*onlyFrom)) return;
  daemon_.autoJoin.rest();
  daemon_.joiner.leave();
}

void ClientSession::startEAPOL(AssociationID association, Credentials account, Reply<> reply) {
  daemon_.joiner.authenticate(client_.userID, association, std::move(account), std::move(reply));
}

void ClientSession::startIBSSMode(SSID ssid, std::uint8_t channel, Reply<> reply) {
  if (const auto failure = refusalToAssociate()) return reply(failure);
  if (!isValidSSID(ssid)) return reply(outcomeOf(errors::invalidArgument));
  daemon_.joiner.startIBSS(std::move(ssid), channel, std::move(reply));
}

void ClientSession::performAutoJoin(std::uint32_t trigger) {
  logger.logInfo("User {} starts automatic joining with trigger {}", client_.userID, trigger);
  // Whoever may not join networks cannot end a departure that somebody has chosen. Nor can a display that goes dark.
  const bool isWish = trigger != displaySleepTrigger && !refusalToAssociate();
  isWish ? daemon_.autoJoin.start() : daemon_.autoJoin.retry();
}

void ClientSession::rememberWiFiProfile(RdNetworkProfile profile, ProfileEvent event, Reply<> reply) {
  if (const auto failure = refusalToEdit()) return reply(failure);
  const auto cloudUser = event == ProfileEvent::user ? std::optional{client_.userID} : std::nullopt;
  daemon_.known.remember(profile, cloudUser, std::move(reply));
  daemon_.recorder.tellCloud();
}

void ClientSession::forgetWiFiProfile(SSID ssid, ProfileEvent /*event*/, Reply<> reply) {
  if (const auto failure = refusalToEdit()) return reply(failure);
  daemon_.known.forget(ssid, std::move(reply));
}

void ClientSession::setSystemPassword(SSID ssid, std::optional<Password> password, Reply<> reply) {
  if (const auto failure = refusalToEdit()) return reply(failure);
  daemon_.known.setPassword(ssid, std::move(password), std::move(reply));
  daemon_.autoJoin.retry();
}

void ClientSession::submitTelemMetric(ByteString metric, std::uint32_t metricID, Reply<> reply) {
  if (metric.size() > largestMetric) return reply(outcomeOf(errors::tooBig));
  daemon_.metrics.run(
      [metricID, metric = std::move(metric)] {
        const bool isAccepted = TelemServerConnection{wifiMetricsComponent}.submitMetric(metricID, {{"Data", metric}});
        return outcomeOf(isAccepted ? 0 : errors::inputOutput);
      },
      std::move(reply));
}

void ClientSession::willShowJoinUI(std::optional<RdNetwork> network, double /*timestamp*/) {
  logger.logInfo("User {} is asked about '{}'", client_.userID, network ? displayName(network->ssidData) : "");
}

void ClientSession::didEndJoin() { daemon_.autoJoin.retry(); }

void ClientSession::canShowDialogs() { daemon_.autoJoin.userCame(client_.userID); }

void ClientSession::foundTetherDevices(std::vector<RdTetherDevice> devices) {
  daemon_.offers.foundPhones(client_.userID, devices);
}

void ClientSession::receivedAutoHotspotResponse(AutoHotspotResponse response, Reply<> reply) {
  const auto failure = refusalToAssociate();
  if (!failure) daemon_.offers.respond(client_.userID, response);
  reply(failure);
}

}  // namespace standins::radiantd
