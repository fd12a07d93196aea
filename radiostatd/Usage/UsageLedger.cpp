#include "radiostatd/Usage/UsageLedger.h"

#include "platform/queue/Process.h"
#include "radiostatd/Base/Log.h"

namespace radiostatd {
namespace {

constexpr auto lastProcessBin = "Work Bin: Last PID Work";
constexpr auto previousProcessesBin = "Work Bin: Previous PIDs Work";
constexpr auto gracefulTerminations = "Terminations - Graceful";
constexpr auto fileCreationDate = "Persist file creation Date";
constexpr auto lastPersistedProcess = "Last Persisted PID";
constexpr auto lastTerminatedProcess = "Last Terminated PID";

void addToCounter(Dictionary& counters, const Dictionary::Key& key, std::uint64_t amount) {
  counters.set(key, counters[key].number<std::uint64_t>().value_or(0) + amount);
}

void addToSums(Dictionary& sums, const Dictionary& entries) {
  for (const auto& [key, value] : entries) {
    logger.logDebug("_cachedUsage[kLastPIDBin] now contains key {} with value {}", key, value);
    if (key == fileCreationDate) sums.set(key, value);
    if (key == lastPersistedProcess || key == lastTerminatedProcess) continue;
    if (const auto amount = value.number<std::uint64_t>()) {
      logger.logDebug("Summing key {} of kLastPIDBin {} to kPreviousPIDsBin {}", key, value, sums[key]);
      addToCounter(sums, key, *amount);
    } else {
      logger.logDebug("Skipping copying to _cachedUsage[kPreviousPIDsBin] key {}: {}", key,
                      value.get<Date>() ? "Date" : "unknown class");
    }
  }
}

}  // namespace

UsageLedger::UsageLedger(const Dictionary& stored) {
  auto last = stored;
  last.remove(lastProcessBin);
  last.remove(previousProcessesBin);
  if (!last.empty() && !last.contains(gracefulTerminations)) addToCounter(last, "Terminations - Unknown", 1);

  auto sums = stored[previousProcessesBin].as<Dictionary>().value_or(Dictionary{});
  addToSums(sums, last);
  entries_.set(lastProcessBin, std::move(last));
  entries_.set(previousProcessesBin, std::move(sums));
  count("Unpersisted Count");
  stamp("PID Unpersisted Date");
}

void UsageLedger::count(std::string_view key) { addToCounter(entries_, key, 1); }

void UsageLedger::stamp(std::string_view key) { entries_.set(key, Date{referenceTime()}); }

void UsageLedger::refreshUptime() {
  entries_.set("Estimated Uptime (s)", static_cast<std::uint64_t>((now() - started_).seconds()));
}

void UsageLedger::notePersist(bool createsFile) {
  count("Persist Calls");
  stamp("Last Persisted Date");
  entries_.set(lastPersistedProcess, static_cast<std::uint32_t>(Process::current().identity().processID));
  if (createsFile) stamp(fileCreationDate);
  refreshUptime();
}

void UsageLedger::noteGracefulTermination() {
  count(gracefulTerminations);
  stamp("Last Graceful Termination Date");
}

}  // namespace radiostatd
