/*
 * Keeps a study's notices by kind, together with its moments and action bits, all behind one
 * mutex. add() stores a notice after markSymptom() or markAssociationChange() has drawn moments
 * and actions from it where its kind calls for that. Whether decisionInstance is set by then
 * settles if a symptom counts as before or after the decision. The table noticeLists serves both
 * add() and addTo().
 */
#include "radiostatd/Studies/StallRecord.h"

#include "frameworks/radiostat/MessageForms.h"
#include "frameworks/radiostat/Timestamp.h"
#include "radiostatd/Base/Log.h"

namespace radiostatd {
namespace {

/// Where a stall report keeps one kind of notice.
struct NoticeList {
  RecordKey notice;
  MessagesKey list;
  bool isInEpilogue = false;
};

constexpr NoticeList noticeLists[] = {
    {.notice = "DPSN", .list = "DPSR_stallNotifications"},
    {.notice = "DPSAPS", .list = "DPSR_probeResults"},
    {.notice = "USBEN", .list = "DPSR_usbEvents"},
    {.notice = "RSTTELEMRSDAAD", .list = "DPSE_associationChanges", .isInEpilogue = true},
    {.notice = "RSTTELEMRSAAPI", .list = "DPSE_accessPointInfos", .isInEpilogue = true},
};

}  // namespace

StallRecord::StallRecord() { timeStamps_.start = wallClock(); }

void StallRecord::add(Message notice) {
  const auto* row = std::ranges::find_if(noticeLists, [&](const NoticeList& each) { return notice.is(each.notice); });
  // A kind without a row is dropped, so a new kind needs a row above to reach the report.
  if (row == std::end(noticeLists)) return;
  logger.log("Adding {}_{}", row->list.record->key, row->list.field().name);
  const std::lock_guard lock{mutex_};
  if (notice.is("DPSN")) {
    if (!notices_.contains(notice.key())) notice.set("DPSN_timestamp", getTelemTimestamp());
    markSymptom(notice);
  } else if (notice.is("DPSAPS")) {
    notice.set("DPSAPS_timestamp", getTelemTimestamp());
  } else if (notice.is("RSTTELEMRSDAAD")) {
    notice.set("RSTTELEMRSDAAD_timestamp", getTelemTimestamp());
    markAssociationChange(notice);
  }

  auto& kept = notices_[notice.key()];
  // With 64 kept, the second is erased: when the 65th arrives, the first stays along with the
  // latest 63. The size never passes 64, so == is enough.
  if (kept.size() == mostNotices) kept.erase(kept.begin() + 1);
  kept.push_back(std::move(notice));
}

void StallRecord::markSymptom(const Message& notification) {
  const bool isDecided = timeStamps_.decisionInstance.has_value();
  if (isSymptom(notification, StallSymptom::userToggle)) {
    // Only the first toggle gives the time, though later ones still set the flags.
    if (!timeStamps_.userToggle) timeStamps_.userToggle = wallClock();
    (isDecided ? timeStamps_.userToggleAfterDecision : timeStamps_.userToggleBeforeDecision) = true;
  } else if (isSymptom(notification, StallSymptom::linkUp)) {
    (isDecided ? timeStamps_.linkUpAfterDecision : timeStamps_.linkUpBeforeDecision) = true;
  } else {
    return;
  }
  // Set directly because add() already holds mutex_: note() would lock it again, which std::mutex
  // does not allow.
  actions_ |= rawValue(StudyAction::userToggleOrLinkUp);
}

void StallRecord::markAssociationChange(const Message& change) {
  constexpr std::int32_t ipConfigured = 5;
  if (change.i32("RSTTELEMRSDAAD_eventType") != ipConfigured) return;
  // Only the first IP configuration after the decision is noted as a moment.
  if (!timeStamps_.decisionInstance || timeStamps_.ipConfigured) return;
  timeStamps_.ipConfigured = wallClock();
  timeStamps_.ipAddressTypeOnInterface = change.u32("RSTTELEMRSDAAD_additionalInfo");
}

void StallRecord::mark(StudyTimeStamps::Moment StudyTimeStamps::* moment) {
  const std::lock_guard lock{mutex_};
  // Marking again overwrites, so `end` moves on with each extra sample for a stall.
  timeStamps_.*moment = wallClock();
}

void StallRecord::note(StudyAction action) {
  const std::lock_guard lock{mutex_};
  actions_ |= rawValue(action);
}

std::vector<Message> StallRecord::stallNotifications() const {
  const std::lock_guard lock{mutex_};
  const auto kept = notices_.find("DPSN");
  // A copy, so the caller can read it while the engine's queue adds more.
  return kept != notices_.end() ? kept->second : std::vector<Message>{};
}

StudyTimeStamps StallRecord::timeStamps() const {
  const std::lock_guard lock{mutex_};
  return timeStamps_;
}

bool StallRecord::hasNoted(StudyAction action) const {
  const std::lock_guard lock{mutex_};
  return (actions_ & rawValue(action)) != 0;
}

void StallRecord::addTo(Message& report) const {
  // The record keeps its notices, so a second call would append them to the report again.
  const std::lock_guard lock{mutex_};
  auto& epilogue = report.edit("DPSR_dpsEpiloge");
  epilogue.set("DPSE_action", actions_);
  epilogue.set("DPSE_actionIntVal", actions_);
  for (const auto& row : noticeLists) {
    const auto kept = notices_.find(row.notice.record->key);
    if (kept == notices_.end()) continue;
    for (const auto& notice : kept->second) {
      logger.log("Adding cached {}_{}: {}", row.list.record->key, row.list.field().name,
                 Deferred{[&] { return description(notice); }});
      (row.isInEpilogue ? epilogue : report).append(row.list, notice);
    }
  }
}

}  // namespace radiostatd
