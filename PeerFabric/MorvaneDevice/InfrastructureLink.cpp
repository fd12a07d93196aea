#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"

#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/MorvaneDevice/InterfaceRegistry.h"
#include "platform/drvbus/InterfaceRecords.h"
#include "platform/text/Unicode.h"

namespace peerlink {
namespace {

namespace drvbus = platform::drvbus;
using sigbase::SgbActivity, sigbase::SgbDisassociationReason, sigbase::SgbEventType;

using SSIDField = std::array<std::uint8_t, 32>;

const SgbActivity infraDisabledActivity{SgbActivity::Type::infrastructureDisabled};
const SgbActivity linkRecoveryDisabledActivity{SgbActivity::Type::linkRecoveryDisabled};
const SgbActivity vidcastActivity{SgbActivity::Type::vidcastOverInfrastructure, "Vidcast over Infrastructure"};

SgbDisassociationReason disassociationReason(InfrastructureDisableReason reason) {
  switch (reason) {
    case InfrastructureDisableReason::infrastructureRelayEnabled:
      return SgbDisassociationReason::infrastructureRelay;
    case InfrastructureDisableReason::lowLatencyRequired:
      return SgbDisassociationReason::lowLatency;
    case InfrastructureDisableReason::unspecified:
      break;
  }
  return SgbDisassociationReason::unspecified;
}

/// Logs a failure, with `failureText` in front of the error.
bool succeeded(std::int32_t status, std::string_view failureText) {
  if (status != 0) driverLogger.logError("{}: {}", failureText, WiFiError::morvane80211(status));
  return status == 0;
}

template <class Record>
Record query(const InterfaceRegistry& registry, drvbus::Request request) {
  const auto infra = registry.find(registry.infraInterfaceName());
  if (!infra) throw WiFiError{PeerlinkError::invalidRequest};
  Record record{};
  infra->get(request, platform::mutableBytesOf(record));
  return record;
}

/// Throws only if the driver is too busy to answer.
std::optional<WiFiNetwork> queryNetwork(const InterfaceRegistry& registry) {
  try {
    const auto bssid = query<WiFiAddress>(registry, drvbus::Request::bssid);
    const auto ssid = query<SSIDField>(registry, drvbus::Request::ssid);
    const auto record = query<drvbus::morvane80211_channel_data>(registry, drvbus::Request::channel);
    return WiFiNetwork{platform::ssidText({ssid.begin(), std::ranges::find(ssid, 0)}), bssid,
                       channelOf(record.channel)};
  } catch (const WiFiError& error) {
    if (isTransient(error)) throw;
    return std::nullopt;
  }
}

}  // namespace

std::shared_ptr<InfrastructureLink> InfrastructureLink::make(std::shared_ptr<const InterfaceRegistry> registry) {
  auto link = std::make_shared<InfrastructureLink>(std::move(registry));
  const std::weak_ptr weak{link};
  link->infra_ =
      std::make_shared<sigbase::SgbInterface>(link->sigbaseQueue_, weakly(weak, &InfrastructureLink::noteEvent));
  link->sigbaseQueue_.async(weakly(weak, &InfrastructureLink::startMonitoring));
  return link;
}

void InfrastructureLink::startMonitoring() {
  for (const auto type : {SgbEventType::powerChanged, SgbEventType::bssidChanged, SgbEventType::ssidChanged}) {
    if (!succeeded(infra_->startMonitoring(type), "Failed to start monitoring infra events")) return;
  }
}

void InfrastructureLink::noteEvent(SgbEventType type) {
  const std::lock_guard lock{mutex_};
  if (!waitingEvents_.insert(type).second) return;
  p2pMain().async(std::bind_front(weakly(weak_from_this(), &InfrastructureLink::handleEvent), type));
}

void InfrastructureLink::handleEvent(SgbEventType type) {
  std::unique_lock lock{mutex_};
  waitingEvents_.erase(type);  // What changes from here on may be too late for the driver's answer.
  const auto handlers = handlers_;
  lock.unlock();

  if (type == SgbEventType::powerChanged) {
    if (handlers.power) handlers.power(power());
    return;
  }
  const auto network = askForNetwork();
  if (!network) {
    return platform::Timer::scheduleOneShot(
        busyDriverRetryDelay, p2pMain(),
        std::bind_front(weakly(weak_from_this(), &InfrastructureLink::noteEvent), type));
  }
  if (handlers.network) handlers.network(*network);
  if (handlers.observer) handlers.observer(*network);
}

std::string InfrastructureLink::interfaceName() const { return registry_->infraInterfaceName(); }

bool InfrastructureLink::power() const {
  const auto record =
      answerTo([this] { return query<drvbus::morvane80211_power_data>(*registry_, drvbus::Request::power); });
  // A link that is raised on a radio that is off does no harm, but one that is lowered by mistake would stay down.
  if (!record) return true;
  const auto count = std::min<std::size_t>(record->num_radios, record->power_state.size());
  return std::ranges::any_of(std::span{record->power_state}.first(count), [](auto state) { return state != 0; });
}

/// Gives none if the driver is too busy to answer.
std::optional<std::optional<WiFiNetwork>> InfrastructureLink::askForNetwork() const {
  constexpr int retries = 3;  // The driver may be busy once for each part of the answer.
  const auto answer = answerTo([this] { return queryNetwork(*registry_); }, retries);
  const std::lock_guard lock{mutex_};
  if (answer) lastNetwork_ = *answer;
  return answer;
}

std::optional<WiFiNetwork> InfrastructureLink::currentNetwork() const {
  if (const auto answer = askForNetwork()) return *answer;
  const std::lock_guard lock{mutex_};
  return lastNetwork_;
}

std::optional<WiFiNetwork> InfrastructureLink::homeNetwork() const {
  if (auto network = currentNetwork()) return network;
  const std::lock_guard lock{mutex_};
  return disableReasons_.empty() ? std::nullopt : networkBeforeDisabling_;
}

void InfrastructureLink::setNetworkChangeHandler(NetworkHandler handler) {
  const std::lock_guard lock{mutex_};
  handlers_.network.swap(handler);
}

void InfrastructureLink::setPowerChangeHandler(PowerHandler handler) {
  const std::lock_guard lock{mutex_};
  handlers_.power.swap(handler);
}

void InfrastructureLink::setNetworkObserver(NetworkHandler observer) {
  const std::lock_guard lock{mutex_};
  handlers_.observer.swap(observer);
}

void InfrastructureLink::associate(const std::string& ssid, const std::optional<std::string>& password) {
  std::vector<sigbase::SgbScanResult> results;
  throwIfFailed(infra_->performScan(ssid, results));
  if (results.empty()) throw WiFiError{Morvane80211Status::noNetworkFound};
  throwIfFailed(infra_->associate(results.front(), password));
}

// Activities are queued with the lock held, so that they begin and end in the order in which they were requested.

void InfrastructureLink::disableInfrastructure(InfrastructureDisableReason reason) {
  const auto network = currentNetwork();
  const std::lock_guard lock{mutex_};
  const bool isDisabled = !disableReasons_.empty();
  disableReasons_.insert(reason);
  if (isDisabled) return;
  networkBeforeDisabling_ = network;
  sigbaseQueue_.async([infra = infra_, reason] {
    if (succeeded(infra->beginActivity(infraDisabledActivity), "Failed to stop infrastructure connectivity")) {
      infra->disassociate(disassociationReason(reason));
    }
  });
}

void InfrastructureLink::enableInfrastructure(InfrastructureDisableReason reason) {
  const std::lock_guard lock{mutex_};
  if (disableReasons_.erase(reason) == 0) throw WiFiError{PeerlinkError::invalidRequest};
  if (disableReasons_.empty()) endActivity(infraDisabledActivity);
}

void InfrastructureLink::setLinkRecoveryDisabled(bool isDisabled) {
  const std::lock_guard lock{mutex_};
  const bool wasDisabled = std::exchange(isLinkRecoveryDisabled_, isDisabled);
  if (!wasDisabled && !isDisabled) throw WiFiError{PeerlinkError::invalidRequest};
  if (!isDisabled) return endActivity(linkRecoveryDisabledActivity);
  if (wasDisabled) return;
  sigbaseQueue_.async([infra = infra_] {
    succeeded(infra->beginActivity(linkRecoveryDisabledActivity), "Failed to update disable link recovery");
  });
}

void InfrastructureLink::endActivity(const SgbActivity& activity) {
  sigbaseQueue_.async([infra = infra_, activity] { infra->endActivity(activity); });
}

void InfrastructureLink::setVidcastingOverInfrastructure(bool isVidcasting) {
  if (!isVidcasting) return endActivity(vidcastActivity);
  sigbaseQueue_.async([infra = infra_] {
    succeeded(infra->beginActivity(vidcastActivity), "Failed to begin Vidcast over Infrastructure SgbActivity");
  });
}

}  // namespace peerlink
