#include "standins/radiantd/LinkMonitor.h"

#include "WlanCtl/Morvane80211Get.h"
#include "platform/drvbus/AssociationRecords.h"
#include "platform/drvbus/LinkRecords.h"
#include "platform/queue/Condition.h"
#include "platform/radioport/RadioPort.h"
#include "platform/value/ValueRef.h"
#include "standins/radiantd/ScanRecord.h"

namespace standins::radiantd {

Security Link::security() const {
  // The table is in the order of `radioport::Security`.
  using enum Security;
  constexpr Security kinds[] = {
      none,           owe,          wep,           dynamicWEP,     wpaPersonal,   wpaPersonalMixed, wpa2Personal,
      wpa3Transition, wpa3Personal, wpaEnterprise, wpa2Enterprise, wpa3Enterprise};
  static_assert(std::size(kinds) == rawValue(radioport::Security::wpa3Enterprise) + 1);
  const auto index = rawValue(details.security);
  return network && index < std::size(kinds) ? kinds[index] : unknown;
}

LinkMonitor::LinkMonitor(const SerialQueue& queue, Handlers handlers)
    : queue_{queue}, handlers_{std::move(handlers)}, worker_{"link", queue} {
  worker_.queue.async(
      [this] { interfaceWatch_ = net::Stack::current().watch(worker_.queue, [this] { refreshSoon(); }); });
}

void LinkMonitor::refresh(Task done) {
  awaitingReading_.push_back(std::move(done));
  if (!std::exchange(isRefreshing_, true)) refreshForAll();
}

/// A reading that is under way may miss what happens meanwhile. Whoever comes then shares the next one.
void LinkMonitor::refreshForAll() {
  worker_.run([this] { return read(); },
              [this, served = std::exchange(awaitingReading_, {})](Link link) {
                handlers_.changed(std::exchange(link_, std::move(link)));
                for (const auto& done : served) done();
                isRefreshing_ = !awaitingReading_.empty();
                if (isRefreshing_) refreshForAll();
              });
}

void LinkMonitor::handleEvent(drvbus::Event event) {
  using enum drvbus::Event;
  if (event == unicastMICFailure || event == multicastMICFailure) return queue_.async(handlers_.micFailed);
  if (event == powerChanged) ++powerChangeCount_;
  if (event == fennelRealtimeModeStart) isRealTimeMode_ = true;
  if (event == fennelRealtimeModeEnd) isRealTimeMode_ = false;
  refreshSoon();
}

void LinkMonitor::followInterfaces() {
  using enum drvbus::Event;
  const auto handler = [this](drvbus::Event event, void*) { handleEvent(event); };
  if (station_.follow()) {
    station_.monitor(Morvane80211RawEventMonitoringInit, worker_.queue,
                     {powerChanged, linkChanged, linkQualityChanged, interfaceStateChanged, resetInterface,
                      unicastMICFailure, multicastMICFailure},
                     handler);
    ++powerChangeCount_;
  }
  const bool isFennelNew = fennel_.follow();
  if (isFennelNew || !fennel_.isBound()) isRealTimeMode_ = false;
  if (isFennelNew) {
    fennel_.monitor(Morvane80211RawEventMonitoringInit, worker_.queue, {fennelRealtimeModeStart, fennelRealtimeModeEnd},
                    handler);
  }
}

Link LinkMonitor::read() {
  constexpr auto retryDelay = 100ms;
  for (;; sleepFor(retryDelay)) {
    if (auto link = readIfAnswered()) return *std::move(link);
  }
}

std::optional<Link> LinkMonitor::readIfAnswered() {
  followInterfaces();
  if (!net::Stack::current().interface(station_.name())) return Link{};
  std::uint8_t isPowerOn = 0;
  if (Morvane80211GetPower(station_.get(), &isPowerOn) != 0) return std::nullopt;
  const auto capabilities = station_.copyValue(MORVANE80211_IOC_CARD_CAPABILITIES);
  if (capabilities.isNull()) return std::nullopt;
  Link link{.interfaceName = station_.name(),
            .isPowerOn = isPowerOn != 0,
            .powerChangeCount = powerChangeCount_,
            .isRealTimeMode = isRealTimeMode_};
  for (const auto& number : entriesOf(capabilities)) {
    link.capabilities.push_back(Capability{number.number<std::uint32_t>().value_or(0)});
  }
  if (!readNetwork(link)) return std::nullopt;
  // A program holds the station before it leaves the network, so a link that is read first is never down without it.
  link.isHeld = radioport::RadioPort::current().isStationHeld();
  return link;
}

bool LinkMonitor::readNetwork(Link& link) const {
  const auto details = radioport::RadioPort::current().joinedNetwork();
  if (!details) {
    drvbus::morvane80211_link_changed_event_data change{};
    const auto status =
        Morvane80211Get(station_.get(), MORVANE80211_IOC_LINK_CHANGED_EVENT_DATA, 0, &change, sizeof change);
    const auto result = station_.copyValue(MORVANE80211_IOC_ASSOCIATE_RESULT).number<std::int32_t>();
    link.wasLostInvoluntarily = change.isInvoluntary != 0;
    link.wasLeftToJoin = result != rawValue(drvbus::AssociationResult::success);
    return status == 0 && result;
  }

  MorvaneValueRef record = nullptr;
  Morvane80211CopyCurrentNetwork(station_.get(), &record);
  link.network = networkOf(adoptRef(record));
  link.details = *details;
  link.transmitRate = station_.copyValue(MORVANE80211_IOC_RATE).number<double>().value_or(0);
  // The radio reports no operating mode, but only a network that it has started itself has its address.
  if (link.network->bssid == net::Stack::current().macAddress(station_.name())) link.network->isIBSS = true;
  return link.network->ssidData == details->ssid;
}

}  // namespace standins::radiantd
