#include "standins/radiantd/Daemon.h"

#include "WlanCtl/WlanCtlAPI/Bridge/RadiantdMsgport.h"
#include "platform/notices/Notices.h"
#include "platform/text/Unicode.h"

namespace standins::radiantd {
namespace {

struct UnknownCommands final : wlanctl::RadiantdMsgport {
  void command(Dictionary /*message*/, msgport::Reply<Dictionary> reply) override {
    reply(Dictionary{{"Msgport Reply", posixError(errors::notSupported)}});
  }
};

}  // namespace

using msgport::Connection, msgport::ExportedObject, msgport::Listener;

Daemon::Daemon(const SerialQueue& queue)
    : queue_{queue},
      clientListener_{Listener::named(daemonServiceName, queue, std::bind_front(&Daemon::acceptClient, this))},
      agentListener_{Listener::named(daemonAgentServiceName, queue, std::bind_front(&Daemon::acceptAgent, this))},
      commandListener_{Listener::named(wlanctl::radiantdServiceName, queue, acceptCommands)},
      known_{queue, [this] { knownNetworksChanged(); }},
      settingsWatch_{Settings::watch(queue, [this] { readSettings(); })},
      monitor_{
          queue,
          {.changed = [this](const Link& before) { linkChanged(before); }, .micFailed = [this] { showMICError(); }}},
      joiner_{queue,
              {settings_, published_, monitor_, known_, scanner_, agents_, recorder_},
              {.willBegin = [this](const Join& join) { autoJoin_.joinWillBegin(join); },
               .ended = [this](const Join& join, const Outcome& outcome) { autoJoin_.joinEnded(join, outcome); },
               .revoked = [this] { autoJoin_.joinRevoked(); },
               .becameIdle = [this] { autoJoin_.proceed(); }}},
      powerEvents_{queue,
                   {.capabilitiesChanged = [this](PowerCapabilities capabilities,
                                                  const PowerEvents::Token&) { powerChanged(capabilities); }}},
      dumpSignal_{Signal::user1, queue, [this] { agents_.atConsole().call<&UserAgent::dumpWiFiLogs>(Reply<>{}); }} {
  // If the file has a mistake from the start, nobody knows whether it was meant to restrict associations.
  settings_.configuration.requireAdministratorForAssociation = true;
  readSettings();
  joiner_.endLeftoverAttempt([this](std::int32_t) { monitor_.refresh([this] { openForClients(); }); });
}

void Daemon::openForClients() {
  clientListener_.resume();
  agentListener_.resume();
  commandListener_.resume();
  postNotice(daemonStartedNotice);
  logger.log("The radio daemon is running");
}

std::shared_ptr<ClientSession> Daemon::makeSession(const Connection& connection) {
  return std::make_shared<ClientSession>(ClientSession::DaemonMembers{settings_, known_, scanner_, anqp_, recorder_,
                                                                      joiner_, offers_, autoJoin_, metrics_},
                                         ++sessionCount_, connection.peer());
}

bool Daemon::acceptClient(const std::shared_ptr<Connection>& connection) {
  const auto session = makeSession(*connection);
  published_.addClient(connection, session->seesBSSIDs());
  connection->setExportedObject(ExportedObject::as<DaemonRequests>(session));
  connection->setInvalidationHandler([this, session, client = connection.get()](msgport::Failure) {
    published_.removeClient(*client);
    session->end();
  });
  connection->resume();
  return true;
}

bool Daemon::acceptAgent(const std::shared_ptr<Connection>& connection) {
  if (!agents_.add(connection)) return false;
  connection->setExportedObject(ExportedObject::as<AgentReports>(makeSession(*connection)));
  connection->setInvalidationHandler([this, agent = connection.get()](msgport::Failure) {
    agents_.remove(*agent);
    offers_.update();
  });
  connection->resume();
  offers_.update();
  recorder_.tellCloud();
  return true;
}

bool Daemon::acceptCommands(const std::shared_ptr<Connection>& connection) {
  connection->setExportedObject(ExportedObject::as<wlanctl::RadiantdMsgport>(std::make_shared<UnknownCommands>()));
  connection->resume();
  return true;
}

void Daemon::readSettings() {
  if (auto settings = Settings::read()) {
    settings_ = *std::move(settings);
  } else {
    logger.logError("Until {} is mended, {} may choose the machine's network, and all else stays as it was",
                    Settings::path().string(),
                    settings_.configuration.requireAdministratorForAssociation ? "only an administrator" : "any user");
  }
  published_.changeInterface([this](RdInterface& interface) { describeLink(interface, monitor_.link()); });
  known_.setManaged(settings_.accounts);
}

void Daemon::knownNetworksChanged() {
  published_.publish({.profiles = known_.all()});
  autoJoin_.retry();
}

void Daemon::linkChanged(const Link& before) {
  const auto& link = monitor_.link();
  published_.changeInterface([&](RdInterface& interface) { describeLink(interface, before); });
  if (before.isPowerOn && !link.isPowerOn) scanner_.radioWentOff();
  joiner_.linkChanged();
  if (!isAsleep_) autoJoin_.linkChanged(before);
  offers_.update();

  // An agent shows no message while its join is pending.
  constexpr auto timeForJoinToEnd = 1s;
  if (link.details.dhcpMessage != before.details.dhcpMessage) {
    dhcpMessageDelay_ = {timeForJoinToEnd, queue_, [this] { showDHCPMessage(); }};
  }
}

void Daemon::describeLink(RdInterface& interface, const Link& before) const {
  const auto& link = monitor_.link();
  const auto& network = link.network;
  interface.name = link.interfaceName;
  interface.isDeviceAttached = !link.interfaceName.empty();
  interface.isServiceActive = interface.isDeviceAttached && settings_.isServiceActive;
  interface.isPowerOn = link.isPowerOn;
  interface.capabilities = link.capabilities;
  interface.configuration = settings_.configuration;
  interface.isFennelRealTimeModeInProgress = link.isRealTimeMode;

  interface.network = network;
  interface.mode = network && network->isIBSS ? InterfaceMode::ibss : InterfaceMode::station;
  if (!link.isPowerOn) interface.mode = InterfaceMode::none;
  interface.security = link.security();
  interface.transmitRate = link.transmitRate;
  interface.isAuthenticating8021X = network && !link.isJoined();
  interface.ipv4 = interface.ipv6 = {link.details.hasAddresses, link.details.hasAddresses};
  interface.hasDNS = !link.details.dnsServers.empty();

  if (before.network && !network) {
    interface.linkDownStatus = {.isInvoluntary = link.wasLostInvoluntarily, .timestamp = referenceTime()};
  }
  if (link.isJoined()) {
    interface.lastJoinedNetwork = network;
    interface.isLastJoinedPocketshare = known_.findHotspot(network->ssidData) != nullptr;
  }
}

/// A network's other access points send the same message, and so does each new link.
void Daemon::showDHCPMessage() {
  const auto& details = monitor_.link().details;
  const std::tuple message{agents_.consoleUser(), details.ssid, details.dhcpMessage};
  if (details.dhcpMessage.empty() || std::exchange(shownDHCPMessage_, message) == message) return;
  agents_.atConsole().call<&UserAgent::showDHCPMessage>(repairedUTF8(details.dhcpMessage), details.ssid);
}

void Daemon::showMICError() const {
  const auto& network = monitor_.link().network;
  if (network) agents_.atConsole().call<&UserAgent::showMICError>(network->ssidData);
}

void Daemon::powerChanged(PowerCapabilities capabilities) {
  if (std::exchange(isAsleep_, capabilities.meansSleep()) == capabilities.meansSleep()) return;
  if (isAsleep_) {
    autoJoin_.rest();
    offers_.stopBrowsing();
    return joiner_.cancelIf([](const Join&) { return true; });
  }
  scanner_.machineWoke();
  // If the radio has left its network during the sleep, automatic joining must know.
  monitor_.refresh([this] {
    if (!isAsleep_) autoJoin_.start();
  });
}

}  // namespace standins::radiantd
