/*
 * Runs the daemon's life cycle: the constructor claims the service's name and queues start(),
 * which restores the saved state before the listener takes clients. State is touched on `queue`,
 * and callbacks that come from elsewhere post their work there. persist() collects an entry from
 * each part that keeps state, and unpersist() hands the entries back under the same keys. SIGTERM
 * arrives on a queue of its own, so that a limit on the last save holds even while the engine's
 * queue is busy. Memory warnings wait for a running study, and clients' queries and the metric
 * stream share one sampling path.
 */
#include "radiostatd/Engine/RSEngine.h"

#include "frameworks/radiostat/Requests.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/Process.h"
#include "platform/sandbox/UserDirectories.h"
#include "platform/system/ActivityTransaction.h"
#include "radiostatd/Engine/ClientConnection.h"
#include "radiostatd/Sampling/NetworkActivityQuery.h"
#include "radiostatd/Stream/ManagedConfiguration.h"

namespace radiostatd {
namespace {

/// What a shell reports for a process that SIGTERM has ended.
constexpr int terminatedStatus = 143;
constexpr auto longestTermination = 10s;

constexpr auto persistTransaction = "morvanesys.radiostat.persist";
constexpr auto networkActivityTransaction = "morvanesys.radiostat.triggerQueryForNWActivity";

Path makeMessageFileDirectory() {
  auto directory = userTemporaryDirectory(daemonIdentifier) / "radiostat";
  Files::current().makeDirectories(directory);
  logger.log("radiostatDirectory: {}", directory.string());
  return directory;
}

}  // namespace

// The listener is only created here. It is resumed at the end of start(), so no client is accepted
// while the state is still being restored.
RSEngine::RSEngine(const Path& persistenceDirectory)
    : persistenceFile{persistenceDirectory},
      deviceAnalytics{usage, makeMessageFileDirectory()},
      listener_{std::make_unique<msgport::Listener>(msgport::Listener::named(
          serviceName, queue, [this](const auto& connection) { return acceptClient(*this, connection); }))} {
  logger.logDebug("RSEngine init with pid {}", Process::current().identity().processID);
  queue.async([this] { start(); });
}

RSEngine::~RSEngine() = default;

void RSEngine::start() {
  logger.log("Starting...");
  unpersist();
  // Before this point SIGTERM must not save anything: it would replace the stored state with an empty one.
  terminateSignal_ = {Signal::terminate, signalQueue_, [this] { terminateWithinLimit(); }};
  workReport_.emplace(queue, usage, [this] { return usageSnapshot(); });
  startMetricStream();
  listener_->resume();
}

/// With a late driver, the requests that have been read already could take half a minute. Whatever clients have been
/// told is saved by then, so only usage counters are lost at the limit.
void RSEngine::terminateWithinLimit() {
  queue.async([this] { terminate(); });
  // The timer must not run on `queue`: a request that blocks that queue would hold it up together
  // with terminate(). Whichever of the two comes first ends the process, with the same status.
  Timer::scheduleOneShot(longestTermination, signalQueue_, [] {
    logger.logError("Exiting without a last save, because the driver answers late");
    Process::current().exit(terminatedStatus);
  });
}

void RSEngine::terminate() {
  // Noted before the save, so that the stored ledger already tells of the graceful end.
  usage.noteGracefulTermination();
  saving.saveNow();
  messages.populator.persistCTPObjects(/*isTerminating=*/true);
  logger.log("Now exit({})", terminatedStatus);
  Process::current().exit(terminatedStatus);
}

// Persistence

bool RSEngine::persist() {
  queue.assertCurrent();
  const ActivityTransaction transaction{persistTransaction};
  logger.log("Started transaction {}", persistTransaction);
  // Asked before the write, which would make the answer false each time. The save is also counted
  // before the ledger's entries are taken, so the file includes the count of its own writing.
  const bool createsFile = !persistenceFile.exists();
  if (createsFile) logger.log("Persistence file doesnt yet exist");
  usage.notePersist(createsFile);
  usage.refresh();

  PersistedState state;
  state.put(persisted::usage, usage.entries());
  state.put(persisted::messageStore, store.archived());
  registrations.save(state);
  studies.save(state);
  state.put(persisted::populator, messages.populator.archived());
  radio.save(state);
  const bool isWritten = persistenceFile.write(state);
  logger.log("Ending transaction {}", persistTransaction);
  return isWritten;
}

void RSEngine::unpersist() {
  const ActivityTransaction transaction{"morvanesys.radiostat.unpersist"};
  persistenceFile.removeUnfinishedWrites();
  const auto state = readPersistedState();

  // Replaces the whole ledger, so anything counted before this line is lost. Without a stored
  // ledger the counters start empty.
  usage = EngineUsage{state.get(persisted::usage).as<Dictionary>().value_or(Dictionary{})};
  logNestedDictionary("Handle Unpersist Engine _cachedUsage", usage.entries());
  radio.restore(state);
  // A missing entry is normal and passes silently; only one that is present and cannot be restored
  // is logged. Either way the remaining parts are still restored.
  if (const auto stored = state.get(persisted::messageStore); !stored.isNull() && !store.restore(stored)) {
    logger.logError("Failed to unarchive RSMessageTelemStore");
  }
  if (const auto stored = state.get(persisted::populator); !stored.isNull() && !messages.populator.restore(stored)) {
    logger.logError("Failed to unarchive RSCountertaperMessagePopulator");
  }
  registrations.restore(state);
  studies.restore(state);
}

/// Gives a state without entries when there is no file that this build can use.
PersistedState RSEngine::readPersistedState() {
  using enum PersistenceFile::Failure;
  auto content = persistenceFile.read();
  if (auto* state = std::get_if<PersistedState>(&content)) {
    if (state->isOfThisBuild()) return std::move(*state);
    logger.log("Detected out of date persistence file, removing it and abandoning unpersist attempt...");
    removePersistenceFiles();
  } else if (const auto failure = std::get<PersistenceFile::Failure>(content); failure == noFile) {
    logger.log("No persistence file, likely first run after boot");
  } else if (failure == noKey) {
    logger.logError("Couldn't get key to unobscure persistence file...");
    removePersistenceFiles();
  } else {
    logger.logError("Failed to {}", failure == cipherFailed ? "unobscure" : "unarchive root persistence dict");
    // Unlike the cases above, this one does not remove the file, and it leaves the populator's
    // cache files in place.
    persistenceFile.setAside();
  }
  return {};
}

void RSEngine::removePersistenceFiles() const {
  persistenceFile.remove();
  Populator::removeCacheFiles();
}

// Memory pressure and usage

void RSEngine::handleMemoryWarning(bool isCritical) {
  usage.count(isCritical ? "Dispatch: Received Memory Critical" : "Dispatch: Received Memory Warning");
  // Assigned and not merely set, so the same line clears the flag when the deferred warning is
  // carried out. Three warnings during one study thus free the caches once, at its end. This
  // relies on isRunning() being false by the time that studyDidFinish() is called, or the warning
  // would be deferred again.
  isMemoryPressureDeferred_ = studies.isRunning();
  if (isMemoryPressureDeferred_) return logger.log("handleMemoryWarning: deferred, a study is in progress");
  messages.populator.freeCTPCaches();
  logger.log("handleMemoryWarning: caches freed.");
}

void RSEngine::studyDidFinish() {
  // The deferred warning comes back as a critical one whatever its first level was, and is counted
  // again as such.
  if (isMemoryPressureDeferred_) handleMemoryWarning(/*isCritical=*/true);
}

Dictionary RSEngine::usageSnapshot() {
  usage.refresh();
  // An empty answer keeps the last counters instead of wiping them.
  if (auto current = messages.populator.getCachedUsage(); !current.empty()) populatorUsage_ = std::move(current);
  return {{engineModule, usage.entries()}, {populatorModule, populatorUsage_}};
}

// Network activity

Outcome<Message> RSEngine::queryNetworkActivity() {
  const ActivityTransaction transaction{networkActivityTransaction};
  logger.logInfo("Started transaction {}", networkActivityTransaction);
  // Set before the outcome is known and never reset, so a failed query counts too.
  // sampleForMetricStream() relies on it.
  hasQueriedNetworkActivity_ = true;
  // The namespace is spelt out because the bare name would find this member function and not the
  // free one.
  auto activity = radiostatd::queryNetworkActivity(messages, radio);
  logger.logInfo("Ending transaction {}", networkActivityTransaction);
  return activity;
}

void RSEngine::startMetricStream() {
  auto& configuration = ManagedConfiguration::sharedInstance();
  configuration.observe([this, &configuration] {
    const bool isInstalled = configuration.deepwatch_diagnostic_metrics_enabled();
    queue.async([this, isInstalled] { usage.profile.setInstalled(isInstalled); });
  });

  const auto getter = [this](DatapathMetricStream::SampleHandler handler) {
    // The handler is called later, on the engine's queue, and not at all when the sample is
    // skipped.
    queue.async([this, handler = std::move(handler)] { sampleForMetricStream(handler); });
  };
  // Samples that the stream forwards are not kept.
  metricStream_.emplace(getter, [](const ByteString&, const Message&) {});
}

void RSEngine::sampleForMetricStream(const DatapathMetricStream::SampleHandler& handler) {
  const auto& configuration = ManagedConfiguration::sharedInstance();
  // Until the first query a sample is taken even without an association; after it, either setting
  // lifts the condition. With both off, an unassociated radio gives the stream one sample, and the
  // next is skipped until the radio associates.
  const bool needsAssociation = hasQueriedNetworkActivity_ &&
                                !configuration.deepwatch_diagnostic_metrics_while_unassoc() &&
                                !configuration.deepwatch_diagnostic_metrics_before_first_assoc();
  if (needsAssociation && !radio.isAssociated()) {
    return logger.logDebug("initDatapathMetricGetterAndFetcher _isAssociated 0 _isAssociatedStateKnown 1");
  }
  usage.count("Log: DatapathMetricStream Trigger");
  handler(queryNetworkActivity());
}

}  // namespace radiostatd
