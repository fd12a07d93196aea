#pragma once

#include "platform/log/LogHandle.h"

namespace platform {
class Dictionary;
}

namespace radiostatd {

/// Writes entries "function::line:message", from any thread. Nothing is formatted while the level is off.
class Logger {
 public:
  constexpr explicit Logger(std::string_view category) : handle_{"morvanesys.radiostat", category} {}

  template <class... A>
  void logFault(platform::LogFormat<A...> format, const A&... arguments) const {
    write(platform::LogLevel::fault, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void logError(platform::LogFormat<A...> format, const A&... arguments) const {
    write(platform::LogLevel::error, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void log(platform::LogFormat<A...> format, const A&... arguments) const {
    write(platform::LogLevel::normal, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void logInfo(platform::LogFormat<A...> format, const A&... arguments) const {
    write(platform::LogLevel::info, format.where, format.format, fmt::make_format_args(arguments...));
  }
  template <class... A>
  void logDebug(platform::LogFormat<A...> format, const A&... arguments) const {
    write(platform::LogLevel::debug, format.where, format.format, fmt::make_format_args(arguments...));
  }

  /// Writes one entry for each key, "<prefix> key = value", and indents those of nested dictionaries.
  void logNestedDictionary(platform::LogLevel level, std::string_view prefix, const platform::Dictionary& dictionary,
                           std::size_t indent = 0, std::source_location where = std::source_location::current()) const;

  /// For entries that go out without the function and line.
  const platform::LogHandle& unprefixed() const { return handle_; }

 private:
  void write(platform::LogLevel level, const std::source_location& where, fmt::string_view format,
             fmt::format_args arguments) const;

  platform::LogHandle handle_;
};

inline constexpr Logger logger{"default"};
inline constexpr Logger workReportLogger{"workreport"};

/// The last characters of a client's token. Whoever knows a whole token can act as that client, so the log never
/// shows one.
std::string trimTokenForLogging(std::string_view token);

}  // namespace radiostatd
