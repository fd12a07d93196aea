#pragma once

#include "platform/value/Value.h"

namespace radiostat {

/// The keys of an entry of `RSMessage::metricInfo`.
inline constexpr auto kRSMessageOptions = "options";
inline constexpr auto kRSMessageValue = "value";

/// A metric of this name also tells the daemon that the driver may have new statistics channels.
inline constexpr std::string_view kRSMessageMetricNameLinkChange = "morvanesys.wifi.linkchange";

/// A metric made of a name and values, which needs no template. It becomes one analytics event.
///
///     RSMessage metric{"morvanesys.wifi.roam", RSMessage::sendAsEvent};
///     metric.add("durationMS", 120);
struct RSMessage {
  /// The one option bit. A value goes into the event when both the metric and the value have it.
  static constexpr std::uint64_t sendAsEvent = 1;

  void add(std::string_view key, platform::Value value, std::uint64_t valueOptions = sendAsEvent) {
    metricInfo.set(key, platform::Dictionary{{kRSMessageOptions, valueOptions}, {kRSMessageValue, std::move(value)}});
  }

  std::string metricName;
  std::uint64_t options = 0;
  platform::Dictionary metricInfo;
};
BOOST_DESCRIBE_STRUCT(RSMessage, (), (metricName, options, metricInfo))

}  // namespace radiostat
