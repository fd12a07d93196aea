#include "peerlinkdCore/Activities/ActivityTable.h"

#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {

ActivityTable::ActivityTable(ActivityLinks links, std::function<void()> changed)
    : context_{std::move(links), [this, changed = std::move(changed)](const Activity& activity) {
                 removeIfOff(activity);
                 changed();
               }} {}

bool ActivityTable::mayStartMore(std::uint32_t userID) const {
  // An activity counts for its first holder: a user who keeps it on after its starter has left uses their own share.
  const auto isTheirs = [=](const auto& entry) {
    const auto& [activity, starterID] = entry.second;
    const auto& holders = activity->state().holders();
    return (holders.empty() ? starterID : holders.front().client->userID()) == userID;
  };
  return std::ranges::count_if(activities_, isTheirs) < mostOfOneUser;
}

void ActivityTable::removeIfOff(const Activity& activity) {
  // A completion may have put a new activity under the key by now.
  if (activity.state().phase() == P2PActivityState::Phase::deactivated && find(activity.key()).get() == &activity)
    activities_.erase(activity.key());
}

}  // namespace peerlink
