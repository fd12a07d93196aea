#pragma once

#include <functional>

#include "frameworks/radiostat/Message.h"
#include "platform/queue/Timer.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

class ManagedConfiguration;

/// While the managed configuration asks for it, this writes a sample of the network activity to the diagnostic-profile
/// log in each period: a line of JSON, the first of each driver with the counters as they are, each later one with
/// their growth. It works on the queue of the managed configuration, and lives as long as the process.
class DatapathMetricStream {
 public:
  /// May be called on any thread, or be dropped when there is to be no sample.
  using SampleHandler = std::function<void(Outcome<Message>)>;
  /// Starts to fetch a network-activity message. No other is asked for while the handler is held.
  using Getter = std::function<void(SampleHandler)>;
  using Forwarder = std::function<void(const ByteString& metricData, const Message&)>;

  /// The diagnostic-profile log is the spool of this name, since the system log would cut lines of that length.
  static constexpr std::string_view profileLog = "diagnostic-profile";
  /// A larger sample is written, but does not become the base of the next difference.
  static constexpr std::size_t largestKeptSample = 10'240;

  DatapathMetricStream(Getter getter, Forwarder forwarder);

  /// The metric bytes of the message in an archive; none, with a line in the log, when it holds no message.
  static std::optional<ByteString> getCodableDataFromKeyedArchive(ByteView archive);

 private:
  void updateTimerConfiguration();
  void fetchMetrics();
  void takeSample(const Outcome<Message>& sample);

  ManagedConfiguration& configuration_;
  const Getter getter_;
  const Forwarder forwarder_;
  Timer timer_;
  std::weak_ptr<void> fetchUnderWay_;
  std::optional<Message> lastSample_;
  std::uint64_t driverEntryID_ = 0;  ///< The driver that has given the last sample.
};

}  // namespace radiostatd
