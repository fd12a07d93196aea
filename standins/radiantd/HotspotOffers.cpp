/*
 * Has the agent of the user at the console look for phones while a hotspot may be needed or is in
 * use, and turns its findings into an offer, a battery warning or a join. `offer` opens a need and
 * `withdraw` ends it; refusals and the offered phone last as long as the need. After each change
 * `update` settles which agent browses, and `reportPhones` then acts on the phones it has found.
 */
#include "standins/radiantd/HotspotOffers.h"

namespace standins::radiantd {
namespace {

constexpr std::int32_t lowBatteryPercentage = 20;

}  // namespace

HotspotOffers::HotspotOffers(const Settings& settings, const Link& link, const KnownNetworks& known,
                             const ScanCache& cache, const UserAgents& agents, Joiner& joiner)
    : settings_{settings}, link_{link}, known_{known}, cache_{cache}, agents_{agents}, joiner_{joiner} {}

void HotspotOffers::offer() {
  showListIfNoPhoneIsNear();
  if (!need_) {
    need_.emplace();
    hasWarnedOfBattery_ = false;
  }
  update();
  reportPhones();
}

void HotspotOffers::withdraw() {
  if (std::exchange(need_, std::nullopt)) hasWarnedOfBattery_ = false;
  update();
  reportPhones();
}

// Needs an agent that is already browsing, so the first `offer` of a need shows nothing. A later
// one shows the list, once per agent, if no phone has turned up by then.
void HotspotOffers::showListIfNoPhoneIsNear() {
  const bool hasBrowsed = mayOfferPhone() && browser_ == agents_.atConsole();
  if (!hasBrowsed || !phones_.empty() || std::ranges::count(need_->listedBy, browser_) > 0) return;
  // An empty list would only be in the way.
  if (networksMatching(cache_.networks(), {.maxMissCount = 0, .isSinceLastWake = true}).empty()) return;
  need_->listedBy.push_back(browser_);
  browser_.call<&UserAgent::showAvailableWiFiNetworks>();
}

const Hotspot* HotspotOffers::joinedHotspot() const {
  return link_.isJoined() ? known_.findHotspot(link_.network->ssidData) : nullptr;
}

bool HotspotOffers::mayOfferPhone() const {
  const auto userID = agents_.consoleUser();
  return need_ && userID && settings_.mayJoin(*userID) && !need_->declinedBy.contains(*userID);
}

void HotspotOffers::update() {
  const bool needsPhones = joinedHotspot() != nullptr || mayOfferPhone();
  const auto browser = needsPhones ? agents_.atConsole() : UserAgents::Agent{};
  // Returning here keeps the phones already found. A different agent starts with an empty list.
  if (browser == browser_) return;
  stopBrowsing();
  browser_ = browser;
  browser_.call<&UserAgent::startBrowsingForTetherDevices>(Reply<>{});
  // Another agent has seen neither the offer nor the warning.
  hasWarnedOfBattery_ = false;
}

void HotspotOffers::stopBrowsing() {
  std::exchange(browser_, {}).call<&UserAgent::stopBrowsingForTetherDevices>(Reply<>{});
  phones_.clear();
}

void HotspotOffers::foundPhones(std::uint32_t userID, const std::vector<RdTetherDevice>& phones) {
  update();  // The user may have left the machine to another one.
  if (!browser_ || userID != agents_.consoleUser()) return;
  phones_ = phones;
  reportPhones();
}

void HotspotOffers::reportPhones() {
  if (phones_.empty()) return;
  if (const auto* joined = joinedHotspot()) {
    const auto phone = std::ranges::find(phones_, joined->deviceIdentifier, &RdTetherDevice::deviceIdentifier);
    // Warns at 20 percent or less, and once per agent and need.
    if (phone == phones_.end() || phone->batteryLife > lowBatteryPercentage) return;
    if (std::exchange(hasWarnedOfBattery_, true)) return;
    return browser_.call<&UserAgent::showLowBatteryNotification>(*phone, link_.interfaceName);
  }

  if (!mayOfferPhone() || link_.isJoined() || joiner_.isJoining()) return;
  // Pairs compare their first part first, so a phone offered before wins over a stronger one, and
  // the offer doesn't jump between phones.
  const auto& phone = *std::ranges::max_element(phones_, {}, [this](const RdTetherDevice& one) {
    return std::pair{one.deviceIdentifier == need_->offeredPhone, one.signalStrength};
  });
  need_->offeredPhone = phone.deviceIdentifier;
  browser_.call<&UserAgent::showAutoHotspotNotification>(phone, false, link_.interfaceName);
}

void HotspotOffers::respond(std::uint32_t userID, const AutoHotspotResponse& response) {
  if (!response.device) return;
  if (response.shouldConnect) {
    connect(userID, *response.device);
  } else if (need_) {
    need_->declinedBy.insert(userID);
  }
  update();
}

void HotspotOffers::connect(std::uint32_t userID, const RdTetherDevice& phone) {
  const Join join{.userID = userID, .isByAdministrator = authorization::isAdministrator(userID), .phone = phone};
  joiner_.begin(join, [this, userID, phone](const Outcome& failure) {
    // An empty outcome means success. A failure isn't worth showing once the user has cancelled,
    // the radio is off or another network is joined.
    if (!failure || failure->code == errors::cancelled || !link_.isPowerOn || link_.isJoined()) return;
    agents_.of(userID).call<&UserAgent::showAutoHotspotNotification>(phone, true, link_.interfaceName);
  });
}

}  // namespace standins::radiantd
