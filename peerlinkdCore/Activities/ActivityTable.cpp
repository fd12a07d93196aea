#include "peerlinkdCore/Activities/ActivityTable.h"

namespace peerlink {

ActivityTable::ActivityTable(ActivityLinks links, std::function<void()> changed)
    : context_{std::move(links), [this, changed = std::move(changed)](const Activity& activity) {
                 removeIfOff(activity);
                 changed();
               }} {}

bool ActivityTable::mayStartMore(std::uint32_t userID) const {
  const auto isTheirs = [=](const auto& entry) { return entry.second.userID == userID; };
  return std::ranges::count_if(activities_, isTheirs) < mostOfOneUser;
}

void ActivityTable::removeIfOff(const Activity& activity) {
  // A completion may have put a new activity under the key by now.
  if (activity.state().phase() == P2PActivityState::Phase::deactivated && find(activity.key()).get() == &activity)
    activities_.erase(activity.key());
}

}  // namespace peerlink
