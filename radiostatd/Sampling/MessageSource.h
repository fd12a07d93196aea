#pragma once

#include <mutex>

#include "radiostatd/Population/Populator.h"

namespace radiostatd {

/// Where the engine and the studies get new messages, filled from the driver's statistics. Any thread may call, but not
/// with a lock held: the calls wait for the populator.
class MessageSource {
 public:
  explicit MessageSource(StatisticsDriver& driver) : populator{driver} {}

  /// A message of a kind that the populator does not fill comes back empty and without an error.
  Outcome<Message> newMessage(RecordKey key);
  /// The same for a study, which may wait longer for the driver because it holds up nobody.
  Outcome<Message> newSample(RecordKey key);
  /// The same for a client's key. Without a template there is neither a message nor an error.
  Outcome<Message> newMessage(GroupType group, std::string_view key);

  /// Has the populator look for missing channels, unless it has done so for this reason in the last 30 s. True if it
  /// has looked, so that a second attempt is worth while.
  bool rescanChannels(Populator::Asker asker);

  /// Makes the next query or sample act as if data were missing. It is for testing the rescan.
  void forceStudyError() { isStudyErrorForced_ = true; }
  /// True once after `forceStudyError()`.
  bool takeForcedStudyError();

  Populator populator;

 private:
  Outcome<Message> populated(Message message, TimeInterval patience = Populator::usualPatience);

  std::mutex mutex_;
  std::optional<TimePoint> lastRescan_;
  std::atomic<bool> isStudyErrorForced_ = false;
};

}  // namespace radiostatd
