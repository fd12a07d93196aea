#pragma once

#include "platform/queue/Timer.h"
#include "platform/sinks/TelemServerConnection.h"
#include "radiostatd/Submission/Submitter.h"

namespace radiostatd {

/// Submits to the metrics service, and reports which metrics that service wants. Release it on its queue.
class RSTelemMessageSubmitter final : public RSMessageTelemSubmitter {
 public:
  using ConfigHandler = std::function<void(const TelemConfiguration&)>;

  /// The number by which the metrics service knows Wi-Fi.
  static constexpr std::uint32_t componentID = 9;

  /// Calls `configDidChange` on `queue` once the service's configuration is known, and after each change.
  RSTelemMessageSubmitter(RSMessageTelemStore& store, const SerialQueue& queue, ConfigHandler configDidChange);

  const TelemServerConnection& telemServerConnection() const { return connection_; }
  /// Calls the handler now, with empty lists while no configuration is known.
  void iterateConfigChange() const { configDidChange_(configuration_); }

 private:
  std::optional<RSError> deliver(const Message& message) override;
  void readConfiguration();

  const TelemServerConnection connection_{componentID};
  const ConfigHandler configDidChange_;
  TelemConfiguration configuration_;
  const Files::Token configurationWatch_;
  const Timer firstRead_;
};

}  // namespace radiostatd
