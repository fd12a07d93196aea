#pragma once

#include <mutex>

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Population/StatisticsDriver.h"

namespace radiostatd {

class PersistedState;

/// The radio interface that joins networks, as all parts of the daemon see it. Any thread may call. Where there is no
/// such interface the answers are null, empty, 0 or false, and the next call looks for it again.
class InfrastructureRadio final : public StatisticsDriver {
 public:
  /// Gives the interface's wrapper, and learns its name on the way.
  std::shared_ptr<RSMorvane80211> wrapper();
  std::optional<std::string> interfaceName() override;
  std::optional<std::uint32_t> phyMode() override;
  std::uint32_t statisticsService() override { return RSMorvane80211::getCountertapingService(); }
  std::optional<Array> queryLegend(const LegendQuery& query) override;

  /// Asks the driver only while the chip set is unknown.
  std::string chipSet();

  // The names of the interface and of its chip set outlive a restart.
  void save(PersistedState& state) const;
  void restore(const PersistedState& state);

  /// The registry entry id of the driver that has the statistics. It is new after each start of the driver.
  static std::uint64_t driverEntryID();

  bool isAssociated();
  bool everAssociated();
  /// Writes the current channel and its width in MHz into a message "NWACS".
  void populateChannelInfo(Message& controllerStats);

 private:
  mutable std::mutex mutex_;
  // Both are empty while they are unknown.
  std::string interfaceName_;
  std::string chipSet_;
};

}  // namespace radiostatd
