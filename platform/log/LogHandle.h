#pragma once

#include <concepts>
#include <source_location>
#include <string_view>

#include "platform/base/TextForm.h"

namespace platform {

enum class LogLevel { debug, info, normal, error, fault };

inline constexpr Case<LogLevel> logLevelCases[] = {
    {LogLevel::debug, "debug"}, {LogLevel::info, "info"},   {LogLevel::normal, "default"},
    {LogLevel::error, "error"}, {LogLevel::fault, "fault"},
};
constexpr auto& cases(LogLevel) { return logLevelCases; }

/// A format string that is checked at compile time and records the file and line of its statement.
template <class... Argument>
struct LocatedFormat {
  template <std::convertible_to<std::string_view> Text>
  consteval LocatedFormat(const Text& text, std::source_location where = std::source_location::current())
      : format{text}, where{where} {}

  fmt::format_string<const Argument&...> format;
  std::source_location where;
};

template <class... Argument>
using LogFormat = LocatedFormat<std::type_identity_t<Argument>...>;

/// An argument of a log entry that is costly to make: `make` runs only when the entry is written.
///
///     logger.logDebug("Peers: {}", Deferred{[&] { return listOfPeers(); }});
template <class F>
struct Deferred {
  F make;
  std::string description() const { return textOf(make()); }
};
template <class F>
Deferred(F) -> Deferred<F>;

/// Writes entries "message [file:line]" under one subsystem and category, from any thread. Nothing is formatted while
/// the level is off.
///
/// At the default level and above, every statement is rate-limited (see `LogLimiter`) and very long messages are cut,
/// so callers may log what a neighbour or a client causes without further care.
class LogHandle {
 public:
  /// With a program's namespace, as in "radiostatd::", formatted entries are "function::line:message" instead.
  constexpr LogHandle(std::string_view subsystem, std::string_view category, std::string_view programScope = {})
      : subsystem_{subsystem}, category_{category}, programScope_{programScope} {}

  static bool isEnabled(LogLevel level);

  /// Writes `message` as it is, but for control characters and bytes that are not UTF-8, which are escaped.
  void write(LogLevel level, std::string_view message,
             std::source_location where = std::source_location::current()) const;

  template <class... A>
  void logFault(LogFormat<A...> format, const A&... arguments) const {
    writeFormatted(LogLevel::fault, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void logError(LogFormat<A...> format, const A&... arguments) const {
    writeFormatted(LogLevel::error, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void log(LogFormat<A...> format, const A&... arguments) const {
    writeFormatted(LogLevel::normal, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void logInfo(LogFormat<A...> format, const A&... arguments) const {
    writeFormatted(LogLevel::info, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void logDebug(LogFormat<A...> format, const A&... arguments) const {
    writeFormatted(LogLevel::debug, format.where, format.format, fmt::make_format_args(arguments...));
  }

 private:
  void writeFormatted(LogLevel level, const std::source_location& where, fmt::string_view format,
                      fmt::format_args arguments) const;

  std::string_view subsystem_;
  std::string_view category_;
  std::string_view programScope_;
};

}  // namespace platform
