#pragma once

#include "platform/desktop/NotificationCenter.h"
#include "zevovaze/Base/Log.h"

namespace zevovaze {

inline constexpr char wifiIcon[] = "WiFi_64";

/// Completes `NotificationCenter::add` for a caller that can do nothing about a failure.
inline void logFailureToAdd(const std::optional<std::string>& error) {
  if (error) logger.log("Adding the notification request returned an error: {}", *error);
}

}  // namespace zevovaze
