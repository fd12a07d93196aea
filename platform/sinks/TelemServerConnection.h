#pragma once

#include "platform/files/Files.h"
#include "platform/notices/Notices.h"
#include "platform/value/Value.h"

namespace platform {

/// Which metrics of a component the metrics service knows, and which of them it wants.
struct TelemConfiguration {
  std::vector<std::uint32_t> configured;
  std::vector<std::uint32_t> interested;

  bool operator==(const TelemConfiguration&) const = default;
};

/// One component's connection to the metrics service. Its stand-in spools the metrics in `sinks::telem`, takes the
/// configuration from telem.json of the configuration directory, and queries a metric when `queryNotice` is posted:
///
///     {"9": {"Configured": [589825, 589826], "Interested": [589825]}}
class TelemServerConnection {
 public:
  explicit TelemServerConnection(std::uint32_t componentID) : componentID_{componentID} {}

  /// Whether the service has accepted it. An empty metric answers a query for which there are no data.
  bool submitMetric(std::uint32_t metricID, const Dictionary& metric) const;

  /// Empty while the service has no configuration for the component. None if the file cannot be used.
  std::optional<TelemConfiguration> configuration() const;
  /// Calls `handler` when the configuration may have changed, until the token is released on `queue`.
  [[nodiscard]] Files::Token registerConfigChangeCallback(const SerialQueue& queue, Task handler) const;
  /// Calls `handler` whenever the service wants that metric, until the observer is released on `queue`.
  [[nodiscard]] NoticeObserver registerQueriableMetric(std::uint32_t metricID, const SerialQueue& queue,
                                                       Task handler) const;

  // The service's side, on the current machine.
  void configure(const TelemConfiguration& configuration) const;
  std::string queryNotice(std::uint32_t metricID) const;

 private:
  std::uint32_t componentID_;
};

}  // namespace platform
