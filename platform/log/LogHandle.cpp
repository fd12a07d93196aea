#include "platform/log/LogHandle.h"

#include <unicode/utf8.h>

#include "platform/log/FunctionName.h"
#include "platform/log/Log.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

/// Escapes control characters, so that a name from a peer or client cannot forge entries or drive a terminal.
std::string escaped(std::string_view text) {
  std::string result;
  const auto bytes = asBytes(text);
  for (std::size_t next = 0; next < bytes.size();) {
    const auto start = next;
    UChar32 character = 0;
    U8_NEXT(bytes, next, bytes.size(), character);
    if (character < 0x20 || (character >= 0x7F && character < 0xA0)) {
      result += fmt::format("\\x{:02X}", fmt::join(bytes.subspan(start, next - start), ""));
    } else {
      result += text.substr(start, next - start);
    }
  }
  return result;
}

/// "PeerFabric/Bytes/OUI.cpp" becomes "PeerFabric/OUI.cpp". A compiler cache may have made the path relative.
std::string moduleAndFile(std::string_view path) {
  while (path.starts_with("../")) path.remove_prefix(3);
  return fmt::format("{}/{}", path.substr(0, path.find('/')), path.substr(path.rfind('/') + 1));
}

std::string located(std::string_view message, const std::source_location& where) {
  return fmt::format("{} [{}:{}]", message, moduleAndFile(where.file_name()), where.line());
}

/// The lower levels are off unless a developer asks for them, who then wants every line in full.
bool isLimited(LogLevel level) { return level >= LogLevel::normal; }

std::string shortened(LogLevel level, std::string message) {
  constexpr std::size_t longestMessage = 4096;
  if (!isLimited(level) || message.size() <= longestMessage) return message;
  return fmt::format("{}... ({} more bytes)", message.substr(0, longestMessage), message.size() - longestMessage);
}

void reportOmissions(Log& log, TimePoint time) {
  for (auto& [entry, where, count] : log.limiter().advanceTo(time)) {
    entry.time = time;
    entry.message = located(fmt::format("Left out {} more lines from here", count), where);
    log.write(std::move(entry));
  }
}

/// Returns an entry that lacks only its message, or none if the line is not to be written.
std::optional<LogEntry> beginEntry(std::string_view subsystem, std::string_view category, LogLevel level,
                                   const std::source_location& where) {
  auto& log = Log::current();
  if (!log.isEnabled(level)) return std::nullopt;
  const auto& process = Process::current();
  LogEntry entry{now(), process.machine.name, process.name(), std::string{subsystem}, std::string{category}, level};
  reportOmissions(log, entry.time);
  if (isLimited(level) && !log.limiter().admit(entry, where)) return std::nullopt;
  return entry;
}

}  // namespace

bool LogHandle::isEnabled(LogLevel level) { return Log::current().isEnabled(level); }

void LogHandle::write(LogLevel level, std::string_view message, std::source_location where) const {
  auto entry = beginEntry(subsystem_, category_, level, where);
  if (!entry) return;
  entry->message = escaped(shortened(level, std::string{message}));
  Log::current().write(*std::move(entry));
}

void LogHandle::writeFormatted(LogLevel level, const std::source_location& where, fmt::string_view format,
                               fmt::format_args arguments) const {
  auto entry = beginEntry(subsystem_, category_, level, where);
  if (!entry) return;
  auto message = fmt::vformat(format, arguments);
  if (programScope_.empty()) {
    entry->message = located(escaped(shortened(level, std::move(message))), where);
  } else {
    const auto function = shortFunctionName(where.function_name(), programScope_);
    entry->message = escaped(shortened(level, fmt::format("{}::{}:{}", function, where.line(), message)));
  }
  Log::current().write(*std::move(entry));
}

}  // namespace platform
