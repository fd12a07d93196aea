#pragma once

#include "frameworks/radiostat/Requests.h"
#include "platform/queue/Timer.h"
#include "platform/system/ActivityTransaction.h"
#include "radiostatd/Studies/PerformanceStudy.h"
#include "radiostatd/Studies/StudyContext.h"

namespace radiostatd {

class PersistedState;
class Study;

/// Starts studies at clients' requests, and hands the running one their notices. One study of a stall, of DNS symptoms
/// or of slow Wi-Fi runs at a time. It belongs to the engine's queue, which it never holds up for a study, and lives as
/// long as the process.
class Studies {
 public:
  using Completion = UniqueFunction<void(std::optional<RSError>)>;

  /// Both are called on the engine's queue.
  struct Owner {
    std::function<void()> persist;
    std::function<void()> didFinish;  ///< No study runs any more.
  };

  /// Further requests for a performance study are refused while this many run.
  static constexpr std::size_t mostPerformanceStudies = 16;
  /// The longest archive of a notice, in bytes. A study keeps many notices, and their texts go into its event.
  static constexpr std::size_t largestNotice = 4096;

  Studies(SerialQueue engineQueue, MessageSource& messages, InfrastructureRadio& radio, Owner owner);

  void save(PersistedState& state) const;
  void restore(const PersistedState& state);

  bool isRunning() const { return running_ != nullptr; }
  /// With `ReplyStyle::whenDone`, a notice that starts a study is completed after the samples. All others are completed
  /// at once.
  void triggerDatapathDiagnostics(Message notice, ReplyStyle style, Completion completion);
  /// Completes when the study is over. Studies that overlap are independent.
  void trigger11AXPerfStudy(PerformanceStudy::Submit submit, Completion completion);
  /// The budgets and statistics of all recoveries.
  Dictionary dpsStats() const;

 private:
  /// A client that waits for the samples of the running study.
  struct WaitingClient {
    Completion completion;
    ActivityTransaction transaction;
    Timer limit;
  };

  /// Gives null for a notice that starts no study.
  std::shared_ptr<Study> makeStudy(const Message& notice);
  void answerWaitingClient(std::optional<RSError> error);
  void finishStudy();

  const Owner owner_;
  StudyContext context_;
  std::shared_ptr<Study> running_;
  std::optional<WaitingClient> waitingClient_;
  std::size_t performanceStudyCount_ = 0;
};

}  // namespace radiostatd
