#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "platform/log/LogHandle.h"
#include "platform/queue/Time.h"

namespace platform {

struct LogEntry {
  TimePoint time;
  std::string machine;
  std::string process;
  std::string subsystem;
  std::string category;
  LogLevel level{};
  std::string message;

  bool operator==(const LogEntry&) const = default;
};

class LogCapture;

/// Where the entries of one world go: to standard error, in the journal's form when systemd listens there. The
/// variable MORVANE_LOG names the lowest level; without it that is "default" on the host, and a simulation is silent.
class Log {
 public:
  explicit Log(bool isSimulated);

  static Log& current();

  bool isEnabled(LogLevel level) const { return capture_ != nullptr || isPrinted(level); }
  void write(LogEntry entry);

 private:
  friend class LogCapture;

  bool isPrinted(LogLevel level) const { return lowestPrinted_ && level >= *lowestPrinted_; }
  std::string line(const LogEntry& entry) const;

  const bool isSimulated_;
  const bool isJournal_;
  const std::optional<LogLevel> lowestPrinted_;
  std::mutex mutex_;
  std::atomic<LogCapture*> capture_ = nullptr;
};

/// Collects the entries of all levels and all processes of the current world while it lives, for a test to read.
class LogCapture {
 public:
  LogCapture();
  LogCapture(const LogCapture&) = delete;
  ~LogCapture();

  std::vector<LogEntry> entries() const;
  /// How many messages hold `text`.
  std::size_t count(std::string_view text) const;
  bool contains(std::string_view text) const { return count(text) > 0; }

 private:
  friend class Log;

  Log& log_ = Log::current();
  std::vector<LogEntry> entries_;
};

}  // namespace platform
