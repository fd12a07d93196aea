#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "platform/drvbus/InterfaceRecords.h"
#include "platform/queue/Time.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

class InterfaceHandle;

/// Selects items of the driver's statistics legend by their names. An empty text matches all; 47 bytes of each count.
struct LegendQuery {
  struct Pattern {
    std::string_view beginsWith;
    std::string_view contains;
    std::string_view endsWith;
    std::string_view is;

    std::string description() const { return fmt::format("{},{},{},{}", beginsWith, contains, endsWith, is); }
  };
  Pattern group;
  Pattern subgroup;
};

/// The daemon's queries and actions on one radio interface. Any thread may call, but never with a lock held: an
/// operation sleeps for up to 3 s for each request that finds the driver busy. Failures are logged.
class RSMorvane80211 {
 public:
  struct Network {
    std::string bssid;
    std::optional<std::string> ssid;  ///< None when it is not UTF-8.
  };

  /// Both give null when there is no such interface or it cannot be bound.
  static std::shared_ptr<RSMorvane80211> byFindingInterfaceName();
  static std::shared_ptr<RSMorvane80211> withInterfaceName(const std::string& name);

  explicit RSMorvane80211(std::unique_ptr<InterfaceHandle> handle);
  ~RSMorvane80211();

  const std::string& ifName() const;

  /// The bit of the active PHY mode; 0 when there is none or it is unknown.
  std::uint32_t currentPHYMode();
  bool isAXAssociation();
  bool isAssociated();
  /// Whether this wrapper has seen an association, now or earlier.
  bool everAssociated();
  /// These two repeat their last outcome, also a failure, for 2 s.
  std::optional<drvbus::morvane80211_channel> currentChannelInfo();
  std::optional<Network> currentBSSIDandSSID();
  /// The chip's number, as in "7100"; empty when it is unknown.
  std::string getChipSet();

  /// The registry's number for the service that carries the statistics legend; 0 when there is none.
  static std::uint32_t getCountertapingService();
  std::optional<Array> getCountertapLegendItemsMatching(const LegendQuery& query);

  // Each is true when its logs have been written for submission.
  bool grabAndSubmitFWTrapInfo();
  bool grabAndSubmitLqmMetrics();
  static bool submitLqmMetrics(ByteView block);

  // Each is true when the driver has taken the order; none waits for the outcome.
  bool triggerDpsReset(std::string_view reason);
  bool triggerFastDpsReset() { return triggerDpsReset("DPSQuickTriggeredChipReset"); }
  bool triggerReassociation(std::string_view reason);

 private:
  template <class T>
  struct Cached {
    std::optional<TimePoint> queried;
    std::optional<T> outcome;
  };

  template <class T>
  std::optional<T> cached(Cached<T>& cache, std::optional<T> (RSMorvane80211::*query)());
  std::optional<drvbus::morvane80211_channel> queryChannel();
  std::optional<Network> queryNetwork();
  bool noteAssociation(const Value& bssid);

  const std::unique_ptr<InterfaceHandle> handle_;
  std::atomic<bool> wasAssociated_ = false;
  std::mutex cacheMutex_;
  Cached<drvbus::morvane80211_channel> channel_;
  Cached<Network> network_;
};

}  // namespace radiostatd
