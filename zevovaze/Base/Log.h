#pragma once

#include "platform/log/LogHandle.h"

namespace zevovaze {

/// Writes entries "<tag[pid]> function: message" through the radio library's logging, from any thread.
class Logger {
 public:
  /// `flags` are those of `WlcLog2`.
  constexpr explicit Logger(std::uint32_t flags) : flags_{flags} {}

  template <class... A>
  void log(platform::LogFormat<A...> format, const A&... arguments) const {
    write(format.where, format.format, fmt::make_format_args(arguments...));
  }

 private:
  void write(const std::source_location& where, fmt::string_view format, fmt::format_args arguments) const;

  std::uint32_t flags_;
};

extern const Logger logger;
extern const Logger powerLogger;
extern const Logger eapolLogger;
extern const Logger peerLogger;
/// This is for what must be seen whether or not the radio library's logging works.
inline constexpr platform::LogHandle systemLog{"morvanesys.wifi.zevovaze", "default"};

}  // namespace zevovaze
