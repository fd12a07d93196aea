#include "zevovaze/Base/Log.h"

#include <algorithm>

#include "WlanCtl/Morvane80211Logging.h"
#include "platform/log/FunctionName.h"

namespace zevovaze {

constinit const Logger logger{kWlcLogInfo};
constinit const Logger powerLogger{kWlcLogDriverDiscovery};
constinit const Logger eapolLogger{kWlcLog8021X};
constinit const Logger peerLogger{kWlcLogP2P | kWlcLogInfo};

void Logger::write(const std::source_location& where, fmt::string_view format, fmt::format_args arguments) const {
  const auto* tag = nrv_tag();
  if (tag == nullptr || !platform::LogHandle::isEnabled(platform::LogLevel::normal)) return;
  auto message =
      fmt::format("<{}[{}]> {}: {}", tag, nrv_pid(), platform::shortFunctionName(where.function_name(), "zevovaze::"),
                  fmt::vformat(format, arguments));
  // A network's name may hold a zero byte, which would hide the rest of the line.
  std::ranges::replace(message, '\0', '?');
  WlcLogAt(flags_, &where, message.c_str());
}

}  // namespace zevovaze
