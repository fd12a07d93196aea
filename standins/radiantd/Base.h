#pragma once

#include "frameworks/wavekit/Error.h"
#include "frameworks/wavekit/RdInterface.h"
#include "frameworks/wavekit/Requests.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/log/LogHandle.h"
#include "platform/queue/Timer.h"
#include "platform/value/Value.h"

/// The stand-in for the system radio daemon. Its objects live as long as the process and belong to one queue, which
/// never waits for the radio; whatever blocks goes to a `Worker`.
namespace standins::radiantd {

using namespace platform;
using namespace wavekit;

inline constexpr LogHandle logger{"morvanesys.radiantd", "daemon"};

/// Turns a status of the radio library, which may also be an error number, into the end of a request.
inline Outcome outcomeOf(std::int32_t status) {
  if (status == 0) return std::nullopt;
  return status > 0 ? posixError(status) : radioError(status);
}

/// The radio library takes a name that begins with a zero byte for a hidden one, and never reports it.
inline bool isValidSSID(const SSID& ssid) { return !ssid.empty() && ssid.front() != 0 && ssid.size() <= longestSSID; }

}  // namespace standins::radiantd
