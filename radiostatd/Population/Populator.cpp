/*
 * Fills messages on request, with all work on a queue that owns the State: usage counters,
 * sampler, channel discovery and timers. Requests reach the queue through begin(), which returns
 * at once, or perform(), which waits for a limited time. To fill a message, its row in
 * populatables is found, a sample is taken, with new channels if the old ones fail, and the row's
 * function gets the sample. After such work, afterWork() publishes two values for archived() and
 * schedules a write of the caches if there was a search.
 */
#include "radiostatd/Population/Populator.h"

#include "platform/queue/WaitForResult.h"
#include "radiostatd/Population/CacheFile.h"
#include "radiostatd/Population/ChannelDiscovery.h"
#include "radiostatd/Population/Fills/Population.h"
#include "radiostatd/Population/RescanBudget.h"
#include "radiostatd/Population/StatisticsDriver.h"
#include "radiostatd/Recovery/Tunables.h"

namespace radiostatd {
namespace {

constexpr CacheFile usageFile{"usage.out", Value::Kind::dictionary, UsageLedger::storedKinds};

// archived() writes these keys and restore() reads them, so renaming one makes restore() reject
// the archives that exist.
constexpr auto availabilityKey = "_cachedAvailabilityStatusPerCTPPopulatable";
constexpr auto mostChannelsKey = "_cachedChannelsCountPerCTPPopulatable";

const Populatable* findPopulatable(const Message& message) {
  const auto* found = std::ranges::find_if(populatables, [&](const auto& each) { return message.is(each.record); });
  return found != std::end(populatables) ? found : nullptr;
}

}  // namespace

/// All that belongs to the populator's queue.
struct Populator::State {
  State(StatisticsDriver& driver, bool wasAvailable, std::uint32_t mostChannels)
      : discovery{driver, sampler, usage, wasAvailable, mostChannels} {
    logNestedDictionary("Unpersist ctp _cachedUsage", usage.entries());
  }

  bool prepare() {
    if (discovery.isAvailable()) return sampler.prepare(discovery.channels());
    logger.log("No Channels to build into subscriptions, find channels first");
    return false;
  }

  /// The older metrics have no mandatory channels, so they would come back empty and without an error if the one query
  /// that finds theirs had met a busy driver. Such a query is therefore repeated before the first sample.
  bool findChannelsAndPrepare() {
    // Channels that are already known are used without a search. The retry is skipped if even the
    // search has found nothing, and prepare() then returns false.
    if (!discovery.isAvailable()) discovery.build();
    if (discovery.isAvailable()) discovery.retryFailedQueries();
    return prepare();
  }

  /// A subscription fails when the channels are those of a driver that has gone, so it gets a second try with new ones.
  bool prepareOrTearDown() {
    if (findChannelsAndPrepare()) return true;

    usage.count("CTP Full Teardown Count");
    usage.stamp("CTP Full Teardown Date");
    // The files have to go along with the channels in memory, or the second try could start from
    // the same old channels.
    ChannelDiscovery::removeCacheFiles();
    discovery.free();
    const bool isRecovered = findChannelsAndPrepare();
    usage.count(isRecovered ? "CTP Full Teardown Recovered Count" : "CTP Full Teardown Failed Count");
    if (!isRecovered) logger.logError("Failed second to _prepopulateMessage, bailing");
    return isRecovered;
  }

  /// A refresh that fails is followed by one resubscription, from a new search for channels.
  bool takeSample() {
    // Each pass counts as a call, so a request that needs the resubscription adds two to "Populate
    // Countertaper Calls". A failed preparation ends the loop at once, since prepareOrTearDown()
    // has already made its own second try.
    for (const bool isResubscription : {false, true}) {
      usage.count("Populate Countertaper Calls");
      if (!prepareOrTearDown()) return false;
      if (sampler.refresh()) {
        usage.count("UpdateSamples Calls");
        return true;
      }
      logger.logError("Encountered an Countertaper error trying to prepopulate a message.");
      // This also happens after the last pass, so that the next request does not begin with
      // channels that have just failed.
      ChannelDiscovery::removeCacheFiles();
      discovery.clear();
      logger.logError("{}", isResubscription ? "Already attempted a resubscription - returning without success"
                                             : "Will attempt a resubscription");
    }
    return false;
  }

  void rescan(RescanBudget::Reason reason) {
    // The reason is used as the index, so the order of the texts must follow that of the
    // enumerators in RescanBudget::Reason.
    constexpr std::string_view causes[] = {"New Phy Type in use", "CTPRescan: Max channels still not found",
                                           "CTPRescan: Performing exploratory scan"};
    logger.log("{} - rescanning", causes[static_cast<int>(reason)]);
    budget.count(reason);
    if (discovery.isAvailable()) {
      discovery.scan(ChannelDiscovery::Search::unfoundAndMutable);
    } else {
      discovery.build();
    }
    // An exploratory scan keeps a subscription that is already prepared and only refreshes it. The
    // other reasons prepare the sampler anew with the channels found.
    if (reason == RescanBudget::Reason::exploration && sampler.isPrepared()) {
      usage.count("UpdateSamples Calls");
      sampler.refresh();
    } else {
      prepare();
    }
  }

  void persist() {
    // afterWork() takes a set timer as a write that is still to come. Clearing it here lets a
    // later search schedule the next write, whether this call came from the timer or from
    // persistCTPObjects().
    persistTimer = {};
    const bool createsFile = !usageFile.exists();
    if (createsFile) logger.log("Persistence file doesnt yet exist usage.out");
    // Noted before the write, so that the file already includes this persist. For the same reason
    // the file's existence is tested before anything is written.
    usage.notePersist(createsFile);
    usageFile.write(usage.entries());
    discovery.writeCacheFiles();
  }

  // The order of the members matters. The sampler, the discovery and the budget are given the
  // ledger, and the discovery also the sampler, so those must be built earlier and destroyed
  // later. If the file yields no dictionary, the ledger starts empty.
  UsageLedger usage{usageFile.read().as<Dictionary>().value_or(Dictionary{})};
  Sampler sampler{usage};
  ChannelDiscovery discovery;
  RescanBudget budget{usage};
  Timer rescanTimer;
  Timer persistTimer;
};

Populator::Populator(StatisticsDriver& driver) : driver_{driver} {}
Populator::~Populator() = default;

void Populator::begin(std::function<void(State&)> work) {
  queue_.async([this, work = std::move(work)] {
    work(loadedState());
    afterWork();
  });
}

// Returns true once the work is done, and false if it is given up. Work that is given up after the
// wait stays in the queue and still runs later, so it must own what it writes to and not refer to
// the caller's variables. Do not call this from the queue itself, which would wait for its own
// next block.
bool Populator::perform(std::function<void(State&)> work, TimeInterval patience) {
  const auto start = now();
  const auto lateSince = lateSince_.load();
  // While the queue is late, a request is refused without being queued if the delay already
  // exceeds its patience. If a request from second 0 is still stuck at second 6, a patience of 5 s
  // is refused at once, but one of 10 s still gets its chance.
  if (lateSince != TimePoint{} && start - lateSince >= patience) return false;
  begin(std::move(work));
  // This block is queued behind the work, so its answer means that the work and all that was
  // queued before it are done.
  const auto isDone = waitForResult<bool>(patience, [&](auto done) { queue_.async([done] { done(true); }); });
  if (isDone) return true;

  logger.logError("The driver answers late, so a request to the populator is given up");
  // Keeps the start of the first late request, so that the delay is measured from there and not
  // from later ones.
  if (lateSince == TimePoint{}) lateSince_ = start;
  // Runs when the queue has caught up, and from then on requests are accepted again.
  queue_.async([this] { lateSince_ = TimePoint{}; });
  return false;
}

// To be called on the queue only. The state is built at the first work, because that reads the
// usage file, and again after restore() has dropped it.
Populator::State& Populator::loadedState() {
  if (!state_) state_ = std::make_unique<State>(driver_, isAvailable_, mostChannels_);
  return *state_;
}

void Populator::afterWork() {
  // These copies let archived() answer from other threads without waiting for the queue.
  isAvailable_ = state_->discovery.isAvailable();
  mostChannels_ = state_->discovery.mostChannels();
  if (!state_->discovery.takeHasSearched()) return;
  if (state_->persistTimer) return logger.log("Persist is already scheduled, ignoring additional request");
  const auto delay = RecommendationPreferences::sharedObject().ctp_persist_delay_seconds();
  state_->persistTimer = later(delay, [](State& state) {
    logger.log("Performing scheduled persist");
    state.persist();
  });
}

// The work runs on the queue and ends with afterWork() like any other, so a search that a timer
// starts is persisted too.
Timer Populator::later(std::uint64_t seconds, void (*work)(State&)) {
  logger.log("Starting timer_set_deadline fire in {} s", seconds);
  return {std::chrono::duration<std::uint64_t>{seconds}, queue_, [this, work] {
            work(*state_);
            afterWork();
          }};
}

Value Populator::archived() const {
  return Dictionary{{availabilityKey, isAvailable_.load()}, {mostChannelsKey, mostChannels_.load()}};
}

// Returns false if either value is missing, but still takes over the other one and resets the
// missing one to false or 0.
bool Populator::restore(const Value& archived) {
  const auto isAvailable = archived[availabilityKey].as<bool>();
  const auto mostChannels = archived[mostChannelsKey].integer<std::uint32_t>();
  isAvailable_ = isAvailable.value_or(false);
  mostChannels_ = mostChannels.value_or(0);
  // The next work then builds a new state, which starts from the values restored above.
  queue_.async([this] { state_.reset(); });
  if (!isAvailable || !mostChannels) return false;
  logger.logDebug("initFromArchive cachedAvailabilityStatusPerCTPPopulatable {:d}", *isAvailable);
  return true;
}

bool Populator::doesMessageNeedPrepopulation(const Message& message) { return findPopulatable(message) != nullptr; }

Outcome<Message> Populator::populate(Message message, TimeInterval patience) {
  // Shared with the work, which may still run after this call has given up. The caller then gets
  // the untouched message back with internalError.
  const auto outcome = std::make_shared<Outcome<Message>>(Outcome<Message>{message});
  const bool isDone =
      perform([this, outcome](State& state) { outcome->error = fill(*outcome->result, state); }, patience);
  return isDone ? std::move(*outcome) : Outcome<Message>{std::move(message), ErrorCode::internalError};
}

// Returns the error of the population, with which the message may still be partly filled, or
// internalError if nothing could be sampled.
std::optional<RSError> Populator::fill(Message& message, State& state) const {
  const auto* populatable = findPopulatable(message);
  if (!populatable) {
    state.usage.count("Populate Countertaper Calls");
    logger.logError(
        "RSMessageTelem with original classname: {} and key: {} doesn't appear to be setup to be prepopulated. "
        "Sending it back as received.",
        message.originalClassName(), message.key());
    return ErrorCode::internalError;
  }
  // The interface's name is asked for only after a successful sample. Without a name no group can
  // be found, so the message stays as it is.
  const auto interfaceName = state.takeSample() ? driver_.interfaceName() : std::nullopt;
  if (!interfaceName) return ErrorCode::internalError;

  logger.logInfo("cachedCountertapSample has {} entries in dictionary", state.sampler.samples().channels().size());
  Population population{state.sampler.samples(), state.sampler.index(), *interfaceName};
  populatable->populate(message, population);
  state.usage.count(populatable->counter == Populatable::viaDict ? "CTP Population via Dict"
                                                                 : "CTP Population via Iterate");
  // Together with the count above, such a population adds two to "CTP Population via Iterate".
  if (populatable->counter == Populatable::viaIterateTwice) state.usage.count("CTP Population via Iterate");
  logger.logInfo("Population done");
  return population.error;
}

void Populator::determineChannels(Asker asker) {
  perform([asker](State& state) {
    state.usage.count(asker == Asker::networkActivityQuery ? "External: Determine Channels Within Blocks Calls"
                                                           : "External: Determine Channels Calls");
    state.discovery.build();
  });
}

void Populator::scanPredicatesNotYetFoundAndMutable() {
  perform([](State& state) { state.discovery.scan(ChannelDiscovery::Search::unfoundAndMutable); });
}

void Populator::signalPotentialNewCTPChannels() {
  // Signals can come in bursts. While one is waiting in the queue, the others are dropped.
  if (isSignalled_.exchange(true)) return;
  begin([this](State& state) {
    // Cleared before the work, so that a signal that arrives during it is not lost but queues
    // another check.
    isSignalled_ = false;
    if (state.rescanTimer) return logger.log("Ignoring, waiting for _rescanTimerRunning to run");
    // Compares with the most channels ever found: with 120 then and 100 now, some are missing.
    const bool areChannelsMissing = state.discovery.mostChannels() > state.discovery.channels().size();
    const auto reason = state.budget.request(driver_.phyMode(), areChannelsMissing);
    if (reason == RescanBudget::Reason::newPHY) {
      // The driver publishes the counters of a PHY mode only once they have been used.
      logger.log("CTPRescan: New Phy Type in use - scheduling rescanning");
      const auto delay = RecommendationPreferences::sharedObject().ctp_rescan_new_phy_delay_seconds();
      state.rescanTimer = later(delay, [](State& current) {
        current.rescanTimer = {};
        current.rescan(RescanBudget::Reason::newPHY);
      });
    } else if (reason) {
      state.rescan(*reason);
    }
  });
}

bool Populator::runIOLegendTest() {
  const auto succeeds = std::make_shared<bool>();
  // The result is read only if the work is done, and it starts as false, so a test that is given
  // up counts as failed.
  return perform([succeeds](State& state) { *succeeds = state.discovery.runLegendTest(); }) && *succeeds;
}

void Populator::injectErrorOnNextCreateOrUpdateSample() {
  perform([](State& state) { state.sampler.injectError(); });
}

// Does not wait, so the caches may still be in use when this returns.
void Populator::freeCTPCaches() {
  begin([](State& state) { state.discovery.free(); });
}

// Gives an empty dictionary if the queue does not answer in time.
Dictionary Populator::getCachedUsage() {
  const auto entries = std::make_shared<Dictionary>();
  const bool isDone = perform([entries](State& state) {
    state.usage.refreshUptime();
    *entries = state.usage.entries();
  });
  return isDone ? std::move(*entries) : Dictionary{};
}

void Populator::persistCTPObjects(bool isTerminating) {
  perform([isTerminating](State& state) {
    // Must precede the persist, or the file would not tell of the graceful termination.
    if (isTerminating) state.usage.noteGracefulTermination();
    state.persist();
  });
}

// Deletes only the files. A state that is loaded keeps its counters and channels, and its next
// persist writes the files again.
void Populator::removeCacheFiles() {
  ChannelDiscovery::removeCacheFiles();
  usageFile.remove();
}

}  // namespace radiostatd
