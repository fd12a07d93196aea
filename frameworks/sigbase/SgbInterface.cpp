#include "frameworks/sigbase/SgbInterface.h"

#include <fmt/ranges.h>

#include "platform/base/Enumeration.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/net/AddressText.h"
#include "platform/queue/Process.h"
#include "platform/radioport/JoinedNetwork.h"
#include "platform/radioport/RadioPort.h"

namespace sigbase {
namespace {

using platform::radioport::RadioPort, platform::radioport::Role;

constexpr std::uint32_t maskOf(SgbEventType type) { return 1U << platform::rawValue(type); }

/// The event types have the same numbers as the driver's events.
std::optional<SgbEventType> eventTypeOf(platform::ByteView message) {
  const auto header = platform::loadPrefix<platform::drvbus::KernelEventHeader>(message);
  if (!header || header->code > platform::rawValue(SgbEventType::bssidChanged) ||
      platform::fixedFieldText(header->interfaceName) != interfaceName(Role::infrastructure)) {
    return std::nullopt;
  }
  return SgbEventType{header->code};
}

std::optional<platform::net::Interface> stationInterface() {
  return platform::net::Stack::current().interface(interfaceName(Role::infrastructure));
}

}  // namespace

SgbManager& SgbManager::current() { return platform::Process::current().the<SgbManager>(); }

std::int32_t SgbManager::status() const { return isReachable_ ? 0 : platform::errors::notConnected; }

std::set<SgbActivity::Type> SgbManager::activities() const {
  const std::lock_guard lock{mutex_};
  return activities_;
}

std::optional<SgbDisassociationReason> SgbManager::lastDisassociationReason() const {
  const std::lock_guard lock{mutex_};
  return lastDisassociationReason_;
}

SgbInterface::SgbInterface(platform::SerialQueue queue, std::function<void(SgbEventType)> handler)
    : events_{std::in_place, std::move(queue),
              [monitored = monitored_, handler = std::move(handler)](platform::ByteView message) {
                const auto type = eventTypeOf(message);
                if (type && (*monitored & maskOf(*type)) != 0) handler(*type);
              }} {}

std::int32_t SgbInterface::startMonitoring(SgbEventType type) {
  if (const auto status = manager_.status()) return status;
  *monitored_ |= maskOf(type);
  return 0;
}

std::optional<std::string> SgbInterface::networkName() const {
  const auto network = RadioPort::current().joinedNetwork();
  if (!network) return std::nullopt;
  return std::string{platform::asText(network->ssid)};
}

std::optional<SgbNetworkProfile> SgbInterface::currentKnownNetworkProfile() const {
  const auto network = RadioPort::current().joinedNetwork();
  if (!network) return std::nullopt;
  return SgbNetworkProfile{.isCaptive = network->isCaptive};
}

std::vector<std::string> SgbInterface::IPv4Addresses() const {
  const auto station = stationInterface();
  if (!station || !station->ipv4Address) return {};
  return {fmt::format("{}", fmt::join(*station->ipv4Address, "."))};
}

std::vector<std::string> SgbInterface::IPv6Addresses() const {
  const auto station = stationInterface();
  if (!station) return {};
  std::vector<std::string> texts;
  for (const auto& address : station->routableAddresses) texts.push_back(platform::ipv6AddressText(address));
  if (station->linkLocalAddress) texts.push_back(platform::ipv6AddressText(*station->linkLocalAddress));
  return texts;
}

/// An interface's default service bears the interface's name.
std::optional<std::string> SgbInterface::networkServiceID() const {
  const auto station = stationInterface();
  return station ? std::optional{station->name} : std::nullopt;
}

std::optional<std::string> SgbInterface::globalIPv4NetworkServiceID() const {
  const auto station = stationInterface();
  return station && station->ipv4Address ? std::optional{station->name} : std::nullopt;
}

std::optional<std::string> SgbInterface::globalIPv6NetworkServiceID() const {
  const auto station = stationInterface();
  return station && !station->routableAddresses.empty() ? std::optional{station->name} : std::nullopt;
}

std::int32_t SgbInterface::performScan(std::string_view ssid, std::vector<SgbScanResult>& results) const {
  if (const auto status = manager_.status()) return status;
  const auto networks = RadioPort::current().scan();
  if (!networks) return platform::errors::deviceNotConfigured;
  for (const auto& network : *networks) {
    if (platform::asText(network.ssid) == ssid) results.push_back({std::string{ssid}, network.bssid});
  }
  return 0;
}

std::int32_t SgbInterface::associate(const SgbScanResult& network, const std::optional<std::string>& password) const {
  if (const auto status = manager_.status()) return status;
  return RadioPort::current().join(network.ssid, password.value_or(""));
}

void SgbInterface::disassociate(SgbDisassociationReason reason) const {
  RadioPort::current().leave();
  const std::lock_guard lock{manager_.mutex_};
  manager_.lastDisassociationReason_ = reason;
}

std::int32_t SgbInterface::beginActivity(const SgbActivity& activity) const {
  if (const auto status = manager_.status()) return status;
  {
    const std::lock_guard lock{manager_.mutex_};
    manager_.activities_.insert(activity.type);
  }
  updateHold(activity);
  return 0;
}

void SgbInterface::endActivity(const SgbActivity& activity) const {
  {
    const std::lock_guard lock{manager_.mutex_};
    manager_.activities_.erase(activity.type);
  }
  updateHold(activity);
}

void SgbInterface::updateHold(const SgbActivity& changed) const {
  if (changed.type != SgbActivity::Type::infrastructureDisabled) return;
  RadioPort::current().holdStationOff(manager_.activities().contains(changed.type));
}

}  // namespace sigbase
