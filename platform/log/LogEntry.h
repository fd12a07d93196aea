/*
 * Carries one log line and its origin from the logging statement to the limiter, output and
 * capture.
 */
#pragma once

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

}  // namespace platform
