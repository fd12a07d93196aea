#pragma once

#include <map>
#include <mutex>

#include "radiostatd/Events/StudyTimeStamps.h"
#include "radiostatd/Recovery/Verdicts.h"

namespace radiostatd {

/// What clients tell a study of a datapath stall while it runs, and when. The engine's queue adds to it while the study
/// queue decides, so any thread may call.
class StallRecord {
 public:
  /// Of each kind of notice, the first and the latest are kept, this many in all.
  static constexpr std::size_t mostNotices = 64;

  StallRecord();

  /// Keeps a notice of a kind that a stall report has a list for.
  void add(Message notice);
  /// Notes the present as one of the study's moments: `mark(&StudyTimeStamps::decisionInstance)`.
  void mark(StudyTimeStamps::Moment StudyTimeStamps::* moment);
  void note(StudyAction action);

  std::vector<Message> stallNotifications() const;
  StudyTimeStamps timeStamps() const;
  bool hasNoted(StudyAction action) const;
  /// Adds the notices and the actions to a "DPSR".
  void addTo(Message& report) const;

 private:
  void markSymptom(const Message& notification);
  void markAssociationChange(const Message& change);

  mutable std::mutex mutex_;
  std::map<std::string_view, std::vector<Message>> notices_;  ///< By their key.
  StudyTimeStamps timeStamps_;
  std::uint32_t actions_ = 0;
};

}  // namespace radiostatd
