#include "standins/radiantd/ClientSession.h"

#include "frameworks/wavekit/Functions.h"
#include "platform/desktop/Authorization.h"
#include "platform/sinks/TelemServerConnection.h"

namespace standins::radiantd {
namespace {

constexpr std::uint32_t wifiMetricsComponent = 67;
constexpr std::size_t largestMetric = 4096;

Completion answering(Reply<> reply) {
  return [reply = std::move(reply)](Outcome outcome) mutable { reply(std::move(outcome)); };
}

}  // namespace

ClientSession::ClientSession(Parts parts, std::uint64_t number, const msgport::Peer& peer)
    : parts_{parts}, number_{number}, userID_{peer.userID}, seesBSSIDs_{!locationServicesBlockBSSIDAccess(peer)} {}

Outcome ClientSession::refusal(bool needsAdministrator) const {
  if (needsAdministrator && !authorization::isAdministrator(userID_)) return statusError(authorization::denied);
  return outcomeOf(parts_.joiner.isSwamped() || parts_.known.isSwamped() ? errors::busy : 0);
}

Outcome ClientSession::refusalToAssociate(const SSID& ssid) const {
  return refusal(parts_.settings.configuration.requireAdministratorForAssociation &&
                 !parts_.autoJoin.hasInvited(userID_, ssid));
}

Outcome ClientSession::refusalToEdit() const { return refusal(true); }

void ClientSession::end() const {
  parts_.joiner.cancelIf([&](const Join& join) { return join.ticket.client == number_; });
}

void ClientSession::scan(ScanRequest request, Reply<std::vector<RdNetwork>> reply) {
  auto answer = [reply = std::move(reply), seesBSSIDs = seesBSSIDs_](Outcome outcome, auto networks) mutable {
    if (!seesBSSIDs) std::ranges::for_each(networks, removeBSSIDs);
    reply({std::move(outcome), std::move(networks)});
  };
  parts_.scanner.scan(std::move(request), std::move(answer));
}

void ClientSession::queryANQPElements(RdNetwork network, std::int64_t maxAgeInNanoseconds, Reply<> reply) {
  parts_.anqp.query(network, std::chrono::nanoseconds{maxAgeInNanoseconds}, answering(std::move(reply)));
}

void ClientSession::associate(AssociationID association, AssociationRequest request, Reply<> reply) {
  if (const auto failure = refusalToAssociate(request.network.ssidData)) return reply(failure);
  parts_.joiner.begin({.ticket = {number_, association}, .userID = userID_, .request = std::move(request)},
                      answering(std::move(reply)));
}

void ClientSession::connectToTetherDevice(AssociationID association, RdTetherDevice device, bool remember,
                                          Reply<> reply) {
  if (const auto failure = refusalToAssociate()) return reply(failure);
  parts_.joiner.begin({.ticket = {number_, association},
                       .userID = userID_,
                       .request = {.remember = remember},
                       .phone = std::move(device)},
                      answering(std::move(reply)));
}

void ClientSession::cancelAssociation(AssociationID association) { parts_.joiner.revoke({number_, association}); }

void ClientSession::disassociate() {
  if (const auto failure = refusalToAssociate()) {
    return logger.logError("Not disassociating for user {}: {}", userID_, failure->description);
  }
  parts_.autoJoin.rest();
  parts_.joiner.leave();
}

void ClientSession::startEAPOL(Credentials account, Reply<> reply) {
  if (const auto failure = refusal(false)) return reply(failure);
  parts_.joiner.authenticate(userID_, std::move(account), answering(std::move(reply)));
}

void ClientSession::startIBSSMode(SSID ssid, std::uint8_t channel, Reply<> reply) {
  if (const auto failure = refusalToAssociate()) return reply(failure);
  if (!isValidSSID(ssid)) return reply(outcomeOf(errors::invalidArgument));
  parts_.autoJoin.rest();
  parts_.joiner.startIBSS(std::move(ssid), channel, answering(std::move(reply)));
}

void ClientSession::performAutoJoin(std::uint32_t trigger) {
  logger.logInfo("User {} starts automatic joining with trigger {}", userID_, trigger);
  parts_.autoJoin.start();
}

void ClientSession::rememberWiFiProfile(RdNetworkProfile profile, ProfileEvent event, Reply<> reply) {
  if (const auto failure = refusalToEdit()) return reply(failure);
  const bool isNew = parts_.known.find(profile.ssidData) == nullptr;
  if (parts_.known.remember(profile, answering(std::move(reply))) && event == ProfileEvent::user) {
    parts_.recorder.tellCloud(profile.ssidData, isNew, userID_);
  }
}

void ClientSession::forgetWiFiProfile(SSID ssid, ProfileEvent /*event*/, Reply<> reply) {
  if (const auto failure = refusalToEdit()) return reply(failure);
  parts_.known.forget(ssid, answering(std::move(reply)));
}

void ClientSession::setSystemPassword(SSID ssid, std::optional<Password> password, Reply<> reply) {
  if (const auto failure = refusalToEdit()) return reply(failure);
  parts_.known.setPassword(ssid, std::move(password), answering(std::move(reply)));
  parts_.autoJoin.retry();
}

void ClientSession::submitTelemMetric(ByteString metric, std::uint32_t metricID, Reply<> reply) {
  if (metric.size() > largestMetric) return reply(outcomeOf(errors::tooBig));
  if (parts_.metrics.isSwamped()) return reply(outcomeOf(errors::busy));
  parts_.metrics.run(
      [metricID, metric = std::move(metric)] {
        const bool isAccepted = TelemServerConnection{wifiMetricsComponent}.submitMetric(metricID, {{"Data", metric}});
        return outcomeOf(isAccepted ? 0 : errors::inputOutput);
      },
      answering(std::move(reply)));
}

void ClientSession::willShowJoinUI(std::optional<RdNetwork> /*network*/, double /*timestamp*/) {
  parts_.autoJoin.pauseForDialog();
}

void ClientSession::foundTetherDevices(std::vector<RdTetherDevice> devices) {
  parts_.offers.foundPhones(userID_, devices);
}

void ClientSession::receivedAutoHotspotResponse(AutoHotspotResponse response, Reply<> reply) {
  const auto failure = refusalToAssociate();
  if (!failure) parts_.offers.respond(userID_, response);
  reply(failure);
}

}  // namespace standins::radiantd
