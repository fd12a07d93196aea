/*
 * Answers the populator's questions from the current infrastructure interface. The wrapper is
 * fetched anew for each call that needs it, so an interface that comes or goes is noticed, and the
 * local pointer keeps it alive during the call.
 */
#include "radiostatd/Population/StatisticsDriver.h"

#include "radiostatd/Driver/RSMorvane80211Manager.h"

namespace radiostatd {
namespace {

class InfrastructureDriver final : public StatisticsDriver {
 public:
  std::optional<std::string> interfaceName() override {
    const auto radio = wrapper();
    return radio ? std::optional{radio->ifName()} : std::nullopt;
  }

  std::optional<std::uint32_t> phyMode() override {
    const auto radio = wrapper();
    return radio ? std::optional{radio->currentPHYMode()} : std::nullopt;
  }

  std::uint32_t statisticsService() override { return RSMorvane80211::getCountertapingService(); }

  std::optional<Array> queryLegend(const LegendQuery& query) override {
    const auto radio = wrapper();
    return radio ? radio->getCountertapLegendItemsMatching(query) : std::nullopt;
  }

 private:
  static std::shared_ptr<RSMorvane80211> wrapper() {
    return RSMorvane80211Manager::sharedObject().getInfraMorvane80211();
  }
};

}  // namespace

std::shared_ptr<StatisticsDriver> StatisticsDriver::infrastructure() {
  // The base's destructor is protected and not virtual; the shared pointer still destroys the
  // object correctly because it remembers the concrete type.
  return std::make_shared<InfrastructureDriver>();
}

}  // namespace radiostatd
