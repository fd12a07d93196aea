#pragma once

#include <atomic>
#include <mutex>
#include <optional>

#include "platform/log/LogLimiter.h"

namespace platform {

class LogCapture;

/// Writes the entries of one world to standard error, in the journal's format if systemd has connected it there. The
/// variable MORVANE_LOG names the lowest level. Without it, the host logs from "default" up and a simulation is silent.
class Log {
 public:
  explicit Log(bool isSimulated);

  static Log& current();

  bool isEnabled(LogLevel level) const { return capture_ != nullptr || isPrinted(level); }
  void write(LogEntry entry);
  LogLimiter& limiter() { return limiter_; }

 private:
  friend class LogCapture;

  bool isPrinted(LogLevel level) const { return lowestPrinted_ && level >= *lowestPrinted_; }
  std::string line(const LogEntry& entry) const;

  const bool isSimulated_;
  const bool isJournal_;
  const std::optional<LogLevel> lowestPrinted_;
  LogLimiter limiter_;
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
  /// Returns how many messages contain `text`.
  std::size_t count(std::string_view text) const;
  bool contains(std::string_view text) const { return count(text) > 0; }

 private:
  friend class Log;

  Log& log_ = Log::current();
  std::vector<LogEntry> entries_;
};

}  // namespace platform
