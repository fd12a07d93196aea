#include "radiostatd/Sampling/InfrastructureRadio.h"

#include "platform/countertap/Legend.h"
#include "platform/drvbus/ChannelFlags.h"
#include "platform/drvbus/Registry.h"
#include "radiostatd/Driver/RSMorvane80211.h"
#include "radiostatd/Driver/RSMorvane80211Manager.h"

namespace radiostatd {
namespace {

/// The narrowest width whose flag is set counts.
std::uint32_t bandwidthInMHz(std::uint32_t flags) {
  using enum drvbus::ChannelFlag;
  for (const auto& [flag, width] :
       {std::pair{width20MHz, 20}, {width40MHz, 40}, {width80MHz, 80}, {width160MHz, 160}}) {
    if (drvbus::hasFlag(flags, flag)) return width;
  }
  return 0;
}

}  // namespace

std::shared_ptr<RSMorvane80211> InfrastructureRadio::wrapper() {
  auto infrastructure = RSMorvane80211Manager::sharedObject().getInfraMorvane80211();
  if (!infrastructure) {
    logger.logError("invalid morvane80211API");
    return nullptr;
  }
  const std::lock_guard lock{mutex_};
  names_.interface = infrastructure->ifName();
  return infrastructure;
}

std::string InfrastructureRadio::chipSet() {
  if (auto known = names().chipSet; !known.empty()) return known;
  const auto infrastructure = wrapper();
  const auto chipSet = infrastructure ? infrastructure->getChipSet() : "";
  if (chipSet.empty()) logger.logError("failed to find _wifiChipSet");
  const std::lock_guard lock{mutex_};
  if (names_.chipSet.empty()) names_.chipSet = chipSet;
  return names_.chipSet;
}

InfrastructureRadio::Names InfrastructureRadio::names() const {
  const std::lock_guard lock{mutex_};
  return names_;
}

void InfrastructureRadio::restore(Names remembered) {
  const std::lock_guard lock{mutex_};
  names_ = std::move(remembered);
}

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
  if (!infrastructure) logger.logError("everAssociated failed");
  return infrastructure && infrastructure->everAssociated();
}

void InfrastructureRadio::populateChannelInfo(Message& controllerStats) {
  const auto infrastructure = wrapper();
  const auto channel = infrastructure ? infrastructure->currentChannelInfo() : std::nullopt;
  if (!channel) logger.logError("Error getting channel Info for dpsCounterSample");
  controllerStats.set("NWACS_channel", channel ? channel->channel : 0);
  controllerStats.set("NWACS_channelBandwidth", channel ? bandwidthInMHz(channel->flags) : 0);
}

}  // namespace radiostatd
