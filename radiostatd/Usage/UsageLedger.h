#pragma once

#include "platform/queue/Time.h"
#include "platform/value/Archive.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Named counters and dates that say what one module of the daemon has done. The top level holds the entries of this
/// process. Two nested dictionaries, the work bins, hold those of the last process and the sums over all earlier ones.
/// A ledger belongs to its module's queue.
class UsageLedger {
 public:
  /// All that `entries()` can hold, for the reader of a stored ledger.
  static constexpr KindSet storedKinds =
      KindSet{Value::Kind::dictionary, Value::Kind::date, Value::Kind::text} | KindSet::numbers();

  /// Begins this process's accounts: what the last process had stored moves into the work bins.
  explicit UsageLedger(const Dictionary& stored = {});

  /// Adds one to a counter, which starts at 0.
  void count(std::string_view key);
  /// Records the current date.
  void stamp(std::string_view key);
  void set(std::string_view key, Value value) { entries_.set(key, std::move(value)); }

  /// Null when this process has no such entry.
  const Value& operator[](std::string_view key) const { return entries_[key]; }
  const Dictionary& entries() const { return entries_; }

  /// Brings the estimated uptime up to date.
  void refreshUptime();
  /// Counts a write of the ledger, which is about to happen, and refreshes the uptime.
  void notePersist(bool createsFile);
  /// Without this mark the next process counts an unknown termination.
  void noteGracefulTermination();

 private:
  Dictionary entries_;
  TimePoint started_ = now();
};

}  // namespace radiostatd
