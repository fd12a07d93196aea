#include "platform/log/LogHandle.h"

#include <unicode/utf8.h>

#include "platform/log/Log.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

/// Names come from peers and clients, and must not forge entries or drive a terminal.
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

}  // namespace

bool LogHandle::isEnabled(LogLevel level) { return Log::current().isEnabled(level); }

void LogHandle::write(LogLevel level, std::string_view message) const {
  if (!isEnabled(level)) return;
  const auto& process = Process::current();
  Log::current().write({now(), process.machine.name, process.name(), std::string{subsystem_}, std::string{category_},
                        level, escaped(message)});
}

void LogHandle::writeFormatted(LogLevel level, const std::source_location& where, fmt::string_view format,
                               fmt::format_args arguments) const {
  if (!isEnabled(level)) return;
  write(level,
        fmt::format("{} [{}:{}]", fmt::vformat(format, arguments), moduleAndFile(where.file_name()), where.line()));
}

}  // namespace platform
