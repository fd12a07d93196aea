/*
 * Implements the C logging calls around one session per process, which nrv_init starts and
 * nrv_stop drops. The WlcLog functions take level and prefix from their flags, write to a fixed
 * log handle and stay silent without a session. NRV_LOG instead starts a session if there is none
 * and writes under that session's tag and facility. The session also owns the watch on the
 * debug-flag preferences, so the watch ends with it.
 */
#include "WlanCtl/Morvane80211Logging.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Logging/DebugFlags.h"
#include "WlanCtl/WlanCtlAPI/Logging/FormattedText.h"
#include "platform/queue/Process.h"

namespace wlanctl {
namespace {

constexpr platform::LogHandle unifiedLog{"morvanesys.WiFiManager", ""};
constexpr platform::LogHandle signpostLog{"morvanesys.lib80211", "signpost"};

// The order matters: lineFor uses the first entry whose bit is set, so with several category bits
// the earlier one gives the prefix.
constexpr std::pair<std::uint32_t, std::string_view> categories[] = {
    {kWlcLogDriverDiscovery, "Driver Discovery"},
    {kWlcLogDriverEvent, "Driver Event"},
    {kWlcLogInfo, "Info"},
    {kWlcLogSC, "SC"},
    {kWlcLogUserEvent, "User Event"},
    {kWlcLogNetworkList, "Network List"},
    {kWlcLogAutoJoin, "AutoJoin"},
    {kWlcLogIPC, "IPC"},
    {kWlcLogScan, "Scan"},
    {kWlcLog8021X, "8021X"},
    {kWlcLogAssoc, "Assoc"},
    {kWlcLogRSNAuth, "RSN Auth"},
    {kWlcLogWoW, "WoW"},
    {kWlcLogP2P, "P2P"},
    {kWlcLogRoam, "Roam"},
    {kWlcLogBTC, "BTC"},
    {kWlcLogOffload, "Offload"},
};

/// This table is indexed by the legacy log's level.
constexpr LogLevel legacyLevels[] = {LogLevel::fault,  LogLevel::fault,  LogLevel::fault, LogLevel::error,
                                     LogLevel::normal, LogLevel::normal, LogLevel::info,  LogLevel::debug};

/// The logging state of a process between `nrv_init` and `nrv_stop`.
class ClientLog {
 public:
  struct Session {
    std::string tag;
    std::string facility;
    platform::Files::Token debugFlagWatch;
  };

  static ClientLog& current() { return platform::Process::current().the<ClientLog>(); }

  std::shared_ptr<const Session> start(const char* tag, const char* facility) {
    const std::lock_guard lock{mutex_};
    // The first caller wins, and later tags and facilities are ignored until stop. The watch is
    // set up while mutex_ is held, so nothing it runs on this thread may call back into this
    // class, for example by logging, or it would lock the mutex twice.
    if (!session_) session_ = std::make_shared<Session>(Session{tag, facility, watchDebugFlagPreferences()});
    return session_;
  }
  void stop() {
    const std::lock_guard lock{mutex_};
    // A caller that still holds a session from before keeps it, and its watch, alive until it lets
    // go.
    session_.reset();
  }
  // Returns a shared copy, so the caller can go on reading the session after the lock is released.
  std::shared_ptr<const Session> session() const {
    const std::lock_guard lock{mutex_};
    return session_;
  }

 private:
  mutable std::mutex mutex_;
  std::shared_ptr<const Session> session_;
};

// The level bits may be combined: info wins over error, and error over fault. With all three set
// the result is info, and with none it is normal.
LogLevel levelOf(std::uint32_t flags) {
  if ((flags & kWlcLogLevelInfo) != 0) return LogLevel::info;
  if ((flags & kWlcLogLevelError) != 0) return LogLevel::error;
  return (flags & kWlcLogLevelFault) != 0 ? LogLevel::fault : LogLevel::normal;
}

std::string lineFor(std::uint32_t flags, const std::string& message) {
  // Checked before the categories, so a private line reveals neither its text nor its prefix.
  if ((flags & kWlcLogPrivate) != 0) return "<private>";
  for (const auto& [bit, prefix] : categories) {
    if ((flags & bit) != 0) return fmt::format("{}: {}", prefix, message);
  }
  return message;
}

}  // namespace

extern "C" std::int32_t nrv_init(const char* identifier, const char* facility) {
  if (identifier == nullptr || facility == nullptr) return -1;
  const auto status = exported([&] {
    ClientLog::current().start(identifier, facility);
    return 0;
  });
  return status == 0 ? 0 : -1;
}

extern "C" void nrv_stop() { ClientLog::current().stop(); }

// The text belongs to the session, so the pointer must not be used after nrv_stop. It is null when
// there is no session.
extern "C" const char* nrv_tag() {
  const auto session = ClientLog::current().session();
  return session ? session->tag.c_str() : nullptr;
}

extern "C" std::int32_t nrv_pid() { return platform::Process::current().identity().processID; }

extern "C" void NRV_LOG(std::int32_t level, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  exported([&] {
    // These defaults apply only if no session is running; otherwise start returns the one from
    // nrv_init.
    const auto session = ClientLog::current().start("Morvane80211 framework", "Daemon");
    if (const auto message = format != nullptr ? formattedText(format, arguments) : std::nullopt) {
      // Clamps the level to the table: -1 becomes 0 and is a fault, 3 is an error, and 12 becomes
      // 7 and is debug.
      const auto index = std::min<std::size_t>(std::max(level, 0), std::size(legacyLevels) - 1);
      platform::LogHandle{session->tag, session->facility}.write(legacyLevels[index], *message);
    }
    return 0;
  });
  va_end(arguments);
}

extern "C" void WlcLogv2(std::uint32_t flags, const char* format, va_list arguments) {
  exported([&] {
    // The level is tested before the text is formatted, so a disabled level costs no formatting.
    if (format == nullptr || !ClientLog::current().session() || !unifiedLog.isEnabled(levelOf(flags))) return 0;
    if (const auto message = formattedText(format, arguments))
      unifiedLog.write(levelOf(flags), lineFor(flags, *message));
    return 0;
  });
}

extern "C" void WlcLog2(std::uint32_t flags, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  WlcLogv2(flags, format, arguments);
  va_end(arguments);
}

extern "C" void WlcLogAt(std::uint32_t flags, const void* where, const char* message) {
  exported([&] {
    // The message is written as it stands, so a percent sign in it has no special meaning. `where`
    // must point to a std::source_location, since the cast cannot check it.
    if (where == nullptr || message == nullptr || !ClientLog::current().session()) return 0;
    unifiedLog.write(levelOf(flags), lineFor(flags, message), *static_cast<const std::source_location*>(where));
    return 0;
  });
}

extern "C" void WlcLogv(const char* format, va_list arguments) { WlcLogv2(0, format, arguments); }

extern "C" void WlcLog(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  WlcLogv(format, arguments);
  va_end(arguments);
}

extern "C" std::int32_t unified_logger_init() { return 0; }
extern "C" std::int32_t unified_temp_logger_init() { return 0; }
extern "C" void unified_logger_deinit() {}
extern "C" void unified_temp_logger_deinit() {}

// The handle has static storage, so the caller must not free it.
extern "C" const void* get_morvane80211_log() { return &signpostLog; }

}  // namespace wlanctl
