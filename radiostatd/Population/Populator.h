#pragma once

#include <atomic>

#include "frameworks/radiostat/Message.h"
#include "platform/queue/Timer.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

class StatisticsDriver;

/// Fills metric messages from the statistics channels of the radio's driver. It finds the channels, subscribes to them
/// and starts over by itself when the driver has been restarted.
///
/// Any thread may call. The work is done on the populator's own queue while the caller waits, at most for its patience:
/// a driver that answers late can make the search for channels take minutes. The search then goes on, and calls fail at
/// once while the driver has been late for longer than their patience. A populator lives as long as the process.
class Populator {
 public:
  /// Who has asked to search for channels. The usage counters keep the two apart.
  enum class Asker { studyOrCommand, networkActivityQuery };

  static constexpr TimeInterval usualPatience = 5s;

  explicit Populator(StatisticsDriver& driver);
  ~Populator();

  /// What the engine's persistence file keeps of a populator. This never waits.
  Value archived() const;
  /// Begins anew, after the work under way, from the cache files and what `archived()` gave. False when `archived` is
  /// something else.
  bool restore(const Value& archived);

  static bool doesMessageNeedPrepopulation(const Message& message);

  /// Takes a fresh sample and fills a new message from it. The message always comes back. Beside it stands the error of
  /// a mandatory channel that is missing, or `internalError` when no sample could be taken.
  Outcome<Message> populate(Message message, TimeInterval patience = usualPatience);

  /// Looks for channels that are new or were missing.
  void determineChannels(Asker asker);
  void scanPredicatesNotYetFoundAndMutable();
  /// Tells of a link change, after which the driver may have more channels. A budget limits the rescans that follow.
  void signalPotentialNewCTPChannels();
  bool runIOLegendTest();
  void injectErrorOnNextCreateOrUpdateSample();
  /// Forgets channels, subscription and samples, and keeps the usage counters. This never waits.
  void freeCTPCaches();

  /// Gives an empty dictionary while the populator is busy.
  Dictionary getCachedUsage();
  /// Writes the usage counters and, if they have changed, the channels to their cache files.
  void persistCTPObjects(bool isTerminating);
  /// Removes all three cache files.
  static void removeCacheFiles();

 private:
  struct State;

  /// Runs `work` on the queue, after all that was begun before.
  void begin(std::function<void(State&)> work);
  /// The same, and waits for its end. False when that takes too long, so `work` must not refer to the caller's stack.
  bool perform(std::function<void(State&)> work, TimeInterval patience = usualPatience);
  /// Takes a fresh sample and fills `message` from it.
  std::optional<RSError> fill(Message& message, State& state) const;
  State& loadedState();
  void afterWork();
  Timer later(std::uint64_t seconds, void (*work)(State&));

  StatisticsDriver& driver_;
  const SerialQueue queue_{"morvanesys.wifi.analytics.CountertaperQ"};
  std::unique_ptr<State> state_;  ///< Made at the first use, from the cache files.
  // These are copies of what the state holds, for `archived()`.
  std::atomic<bool> isAvailable_ = false;
  std::atomic<std::uint32_t> mostChannels_ = 0;
  std::atomic<TimePoint> lateSince_;       ///< When a call began that has been given up while its work still goes on.
  std::atomic<bool> isSignalled_ = false;  ///< A link change waits for the queue.
};

}  // namespace radiostatd
