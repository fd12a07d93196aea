#pragma once

#include <atomic>

#include "radiostatd/Studies/StudyContext.h"

namespace radiostatd {

/// A series of samples that ends in one report. The samples are a chain of timers on the study queue, where each delay
/// counts from the end of the sample before. Clients' notices come in and the report goes out on the engine's queue.
/// Hold a study by `shared_ptr`.
class Study : public std::enable_shared_from_this<Study> {
 public:
  enum class State {
    sampling,
    collecting,  ///< The samples are taken. Notices are still collected until the report is due.
    concluded,   ///< The study queue no longer touches the report.
  };

  /// Each is called once, on the engine's queue.
  struct Handlers {
    std::function<void(std::optional<RSError>)> didSample;
    std::function<void()> didConclude;
  };

  virtual ~Study() = default;

  /// Takes the notice that has caused the study, and starts sampling.
  void start(Message notice, Handlers handlers);
  /// Takes a client's message while the study runs. Kinds that the study has no use for are dropped.
  virtual void take(Message notice) = 0;
  /// Submits the report and its analytics event. Call it after `didConclude`.
  void submit();

  /// The report is due this long after the start, or after the last sample if that is later.
  const TimeInterval reportDelay;

 protected:
  Study(StudyContext& context, RecordKey report, std::uint64_t sampleCount, std::uint64_t reportDelayInSeconds);

  State state() const { return state_; }
  /// Runs `work` on the study queue unless the study has gone by then.
  void later(TimeInterval delay, std::function<void()> work);
  void startPeerDiagnostics(PeerDiagnosticsType type);

  static TimeInterval milliseconds(std::uint64_t count) {
    return std::chrono::duration<std::uint64_t, std::milli>{count};
  }

  StudyContext& context_;
  const std::uint64_t sampleCount_;
  Message report_;  ///< It belongs to the study queue until the study is concluded, and then to the engine's.

 private:
  // These run on the study queue, in this order.
  virtual void begin() = 0;
  virtual TimeInterval delayBefore(std::uint64_t sample) const = 0;
  virtual void takeSample(std::uint64_t sample) = 0;
  /// The error for a client that waits for the samples.
  virtual std::optional<RSError> samplingError() const { return std::nullopt; }
  virtual void conclude() {}

  // These run on the engine's queue.
  /// Adds the collected notices to the report.
  virtual void completeReport() = 0;
  virtual void sendEvent() const = 0;

  void schedule(std::uint64_t sample);
  void endSampling();

  Handlers handlers_;
  TimePoint reportTime_;
  std::atomic<State> state_ = State::sampling;
};

}  // namespace radiostatd
