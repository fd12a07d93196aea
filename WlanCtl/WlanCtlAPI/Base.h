#pragma once

#include <new>

#include "WlanCtl/Morvane80211Status.h"
#include "platform/drvbus/DriverCodes.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Time.h"

/// This header holds the names that all internal sources of the library use.
namespace wlanctl {

using namespace std::chrono_literals;

namespace drvbus = platform::drvbus;
namespace errors = platform::errors;

using drvbus::Request;
using platform::ByteString, platform::ByteView, platform::MutableBytes, platform::rawValue;
using platform::LogLevel, platform::now, platform::TimeInterval, platform::TimePoint;

inline constexpr platform::LogHandle logger{"morvanesys.lib80211", "default"};

/// Runs the body of an exported call and turns what it throws into a status, since callers may be written in C.
template <class Body>
std::int32_t exported(Body body) {
  try {
    return body();
  } catch (const std::bad_alloc&) {
    return kM11NoMemoryErr;
  } catch (const std::exception&) {
    return kM11GenericErr;
  }
}

inline bool hasCapability(ByteView capabilities, drvbus::Capability capability) {
  return platform::isBitSetInBytes(capabilities, rawValue(capability));
}

/// Formats a status for a log line: "-3900/0xfffff0c4".
struct LoggedStatus {
  std::int32_t status;
  std::string description() const { return fmt::format("{}/{:#010x}", status, static_cast<std::uint32_t>(status)); }
};

/// Formats a time for a log line, by default the monotonic clock's: "12.000345".
struct LoggedTime {
  TimeInterval time = now() - TimePoint{};
  std::string description() const {
    constexpr std::int64_t perSecond = 1'000'000;
    return fmt::format("{}.{:06}", time.microseconds() / perSecond, time.microseconds() % perSecond);
  }
};

}  // namespace wlanctl
