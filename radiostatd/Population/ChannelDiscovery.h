#pragma once

#include <set>

#include "platform/drvbus/Service.h"
#include "radiostatd/Population/Predicates.h"
#include "radiostatd/Population/Sampler.h"

namespace radiostatd {

class StatisticsDriver;

/// Finds the statistics channels that the predicates select, together with those of the driver's log pipe, and keeps
/// them in one list for all messages. The search is slow, so two cache files carry the list to the next process.
class ChannelDiscovery {
 public:
  enum class Search { all, unfoundAndMutable, unfound };

  /// Reads the cache files. The sampler is reset whenever the list changes.
  ChannelDiscovery(StatisticsDriver& driver, Sampler& sampler, UsageLedger& usage, bool wasAvailable,
                   std::uint32_t mostChannels);

  /// Whether the list is the result of a search that ran to its end.
  bool isAvailable() const { return isAvailable_; }
  const std::vector<countertap::Channel>& channels() const { return channels_; }
  /// The greatest length that the list has had.
  std::uint32_t mostChannels() const { return mostChannels_; }

  /// Drops the channels of a driver that has gone, searches, and makes the list available if it can.
  void build();
  /// Adds the channels of some predicates, or of all while the list is empty. False when the driver stopped answering.
  bool scan(Search search);
  /// Asks again for what is missing, if a query of the last search has failed and the pause after it is over.
  void retryFailedQueries();
  /// Repeats one query many times, for those who measure the driver. False when it finds nothing.
  bool runLegendTest();

  /// Frees the list. `clear` also forgets which predicates have found nothing.
  void free();
  void clear();

  /// Whether a search has run since the last call, after which the caches are worth writing.
  bool takeHasSearched() { return std::exchange(hasSearched_, false); }
  void writeCacheFiles();
  static void removeCacheFiles();

 private:
  std::optional<countertap::DriverIdentity> findRadio();
  /// Takes out of `unanswered` what the driver answers. False when it has fallen silent.
  bool ask(std::vector<const Predicate*>& unanswered, const countertap::DriverIdentity& radio);
  std::optional<Array> query(const Predicate& predicate);
  std::vector<const Predicate*> select(Search search) const;
  void noteOutcome(const Predicate& predicate, bool isFound);
  void add(std::vector<countertap::Channel> found);

  StatisticsDriver& driver_;
  Sampler& sampler_;
  UsageLedger& usage_;
  std::uint32_t service_ = 0;
  std::vector<countertap::Channel> channels_;
  std::set<std::pair<std::uint64_t, std::uint64_t>> known_;  ///< The driver's and the channel's identifier of each.
  std::vector<const Predicate*> notYetFound_;
  std::uint32_t mostChannels_;
  bool isAvailable_ = false;
  std::optional<TimePoint> nextRetry_;  ///< None when all queries have been answered.
  bool hasSearched_ = false;
  bool isCacheOutdated_ = false;
};

}  // namespace radiostatd
