/*
 * Answers questions about the radio interface by getting its wrapper from the manager anew for
 * each query, so an interface that appears late is found by the next call. The names of the
 * interface and of its chip set are also kept in fields, which the mutex guards and which `save`
 * and `restore` exchange with the persisted state. Only the chip set is ever answered from its
 * field; the interface's name is kept just for saving.
 */
#include "radiostatd/Sampling/InfrastructureRadio.h"

#include "platform/countertap/Legend.h"
#include "platform/drvbus/ChannelFlags.h"
#include "platform/drvbus/Registry.h"
#include "radiostatd/Driver/RSMorvane80211Manager.h"
#include "radiostatd/Persistence/PersistenceFile.h"

namespace radiostatd {
namespace {

/// The narrowest width whose flag is set counts.
std::uint32_t bandwidthInMHz(std::uint32_t flags) {
  using enum drvbus::ChannelFlag;
  // The order of this list matters because the first match wins: flags with both the 40 and the 80
  // MHz bit give 40.
  for (const auto& [flag, width] :
       {std::pair{width20MHz, 20}, {width40MHz, 40}, {width80MHz, 80}, {width160MHz, 160}}) {
    if (drvbus::hasFlag(flags, flag)) return width;
  }
  return 0;
}

}  // namespace

std::shared_ptr<RSMorvane80211> InfrastructureRadio::wrapper() {
  auto infrastructure = RSMorvane80211Manager::sharedObject().getInfraMorvane80211();
  const std::lock_guard lock{mutex_};
  // When the interface is absent the last known name stays, so `save` can still store it.
  if (infrastructure) interfaceName_ = infrastructure->ifName();
  return infrastructure;
}

std::optional<std::string> InfrastructureRadio::interfaceName() {
  const auto infrastructure = wrapper();
  return infrastructure ? std::optional{infrastructure->ifName()} : std::nullopt;
}

std::optional<std::uint32_t> InfrastructureRadio::phyMode() {
  const auto infrastructure = wrapper();
  return infrastructure ? std::optional{infrastructure->currentPHYMode()} : std::nullopt;
}

std::optional<Array> InfrastructureRadio::queryLegend(const LegendQuery& query) {
  const auto infrastructure = wrapper();
  return infrastructure ? infrastructure->getCountertapLegendItemsMatching(query) : std::nullopt;
}

std::string InfrastructureRadio::chipSet() {
  std::unique_lock lock{mutex_};
  if (!chipSet_.empty()) return chipSet_;
  // `wrapper()` locks the same mutex, which is not recursive, so holding it here would be an
  // error. It also leaves other threads free while the driver is asked.
  lock.unlock();
  const auto infrastructure = wrapper();
  const auto found = infrastructure ? infrastructure->getChipSet() : "";
  if (found.empty()) logger.logError("failed to find _wifiChipSet");
  lock.lock();
  // Another thread may have stored a name in the meantime; that one is kept and returned. If
  // nothing was found the field stays empty, and the next call asks the driver again.
  if (chipSet_.empty()) chipSet_ = found;
  return chipSet_;
}

void InfrastructureRadio::save(PersistedState& state) const {
  const std::lock_guard lock{mutex_};
  if (interfaceName_.empty()) {
    logger.log("self.infrainterfacename is unknown, not persisting");
  } else {
    state.put(persisted::infraInterface, interfaceName_);
  }
  // Unlike the interface's name, the chip set is stored even while it is empty; `restore` then
  // reads it back as unknown.
  state.put(persisted::chipSet, chipSet_);
}

void InfrastructureRadio::restore(const PersistedState& state) {
  const std::lock_guard lock{mutex_};
  interfaceName_ = state.get(persisted::infraInterface).as<std::string>().value_or("");
  // Once a name is restored, `chipSet()` returns it without asking the driver.
  chipSet_ = state.get(persisted::chipSet).as<std::string>().value_or("");
}

// Nothing is cached, so a caller can compare two results to notice that the driver has started
// again. 0 stands for a missing service as well as a missing identity.
std::uint64_t InfrastructureRadio::driverEntryID() {
  const auto service = drvbus::Registry::current().service(RSMorvane80211::getCountertapingService());
  const auto identity = service ? countertap::identityOf(*service) : std::nullopt;
  return identity ? identity->entryID : 0;
}

bool InfrastructureRadio::isAssociated() {
  const auto infrastructure = wrapper();
  return infrastructure && infrastructure->isAssociated();
}

bool InfrastructureRadio::everAssociated() {
  const auto infrastructure = wrapper();
  // False can also mean that there is no interface; only the log tells the two apart.
  if (!infrastructure) logger.logError("everAssociated failed");
  return infrastructure && infrastructure->everAssociated();
}

void InfrastructureRadio::populateChannelInfo(Message& controllerStats) {
  const auto infrastructure = wrapper();
  const auto channel = infrastructure ? infrastructure->currentChannelInfo() : std::nullopt;
  if (!channel) logger.logError("Error getting channel Info for dpsCounterSample");
  // Both fields are written even without a channel, so no older values remain in the message.
  controllerStats.set("NWACS_channel", channel ? channel->channel : 0);
  controllerStats.set("NWACS_channelBandwidth", channel ? bandwidthInMHz(channel->flags) : 0);
}

}  // namespace radiostatd
