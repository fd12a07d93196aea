/*
 * Formats entries for standard error and passes them to a capture while one is registered. The
 * lowest printed level and the output format are fixed when the log is constructed. Adding to a
 * capture, reading it and unregistering it share the log's mutex.
 */
#include "platform/log/Log.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>

#include <fmt/chrono.h>

#include "platform/queue/World.h"

namespace platform {
namespace {

std::string_view hostVariable(const char* name) {
  const char* value = std::getenv(name);
  return value != nullptr ? value : "";
}

/// systemd names the stream that it has connected to the journal by device and inode.
bool standardErrorIsJournal() {
  struct stat stream{};
  return fstat(STDERR_FILENO, &stream) == 0 &&
         hostVariable("JOURNAL_STREAM") == fmt::format("{}:{}", stream.st_dev, stream.st_ino);
}

std::optional<LogLevel> lowestPrintedLevel(bool isSimulated) {
  // A named level wins even in a simulation. Without one, a simulation gets an empty optional,
  // which isPrinted treats as off for every level.
  const auto named = fromText<LogLevel>(hostVariable("MORVANE_LOG"));
  return named || isSimulated ? named : LogLevel::normal;
}

int journalPriority(LogLevel level) {
  // The index is the level's position in the enumeration, and a smaller number is more urgent:
  // error, at position 3, gives 3 and normal, at 2, gives 5.
  constexpr int priorities[] = {7, 6, 5, 3, 2};
  return priorities[rawValue(level)];
}

}  // namespace

Log::Log(bool isSimulated)
    : isSimulated_{isSimulated},
      isJournal_{standardErrorIsJournal()},
      lowestPrinted_{lowestPrintedLevel(isSimulated)} {}

Log& Log::current() {
  auto& world = World::current();
  return world.the<Log>(world.isSimulated());
}

void Log::write(LogEntry entry) {
  if (isPrinted(entry.level)) std::fputs(line(entry).c_str(), stderr);
  const std::lock_guard lock{mutex_};
  // The pointer is loaded under the lock, so a capture cannot finish its destruction while an
  // entry is being added to it.
  if (auto* capture = capture_.load()) capture->entries_.push_back(std::move(entry));
}

std::string Log::line(const LogEntry& entry) const {
  const auto text = fmt::format("[{}:{}] {}\n", entry.subsystem, entry.category, entry.message);
  if (isJournal_) return fmt::format("<{}>{}", journalPriority(entry.level), text);
  const auto time = wallClock();
  return fmt::format("{:%T}.{:03} {}{} {:7} {}", fmt::gmtime(time), time.time_since_epoch() / 1ms % 1000,
                     isSimulated_ ? entry.machine + "/" : "", entry.process, entry.level, text);
}

LogCapture::LogCapture() { log_.capture_ = this; }

LogCapture::~LogCapture() {
  const std::lock_guard lock{log_.mutex_};
  log_.capture_ = nullptr;
}

std::vector<LogEntry> LogCapture::entries() const {
  const std::lock_guard lock{log_.mutex_};
  return entries_;
}

std::size_t LogCapture::count(std::string_view text) const {
  const std::lock_guard lock{log_.mutex_};
  return std::ranges::count_if(entries_, [&](const auto& entry) { return entry.message.find(text) != text.npos; });
}

}  // namespace platform
