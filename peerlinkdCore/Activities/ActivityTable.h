#pragma once

#include <map>

#include "peerlinkdCore/Activities/Activity.h"

namespace peerlink {

/// Owns the activities of all kinds that are on or being switched. One that is off leaves the table, and answers of a
/// link that are still on their way to it are then dropped.
class ActivityTable {
 public:
  /// A user's clients may start so many activities, because the chip has room for a few hundred of all users.
  static constexpr std::ptrdiff_t mostOfOneUser = 64;

  /// `changed` is called after every transition of any activity.
  ActivityTable(ActivityLinks links, std::function<void()> changed);
  ActivityTable(const ActivityTable&) = delete;

  /// `Type` is the class of the key's kind. The result is null if the activity is off.
  template <std::derived_from<Activity> Type = Activity>
  std::shared_ptr<Type> find(const ActivityKey& key) const {
    const auto found = activities_.find(key);
    return found != activities_.end() ? std::static_pointer_cast<Type>(found->second.activity) : nullptr;
  }

  /// The result is null if there is no such activity and the user may start no more. The caller must activate a new
  /// activity at once.
  template <std::derived_from<Activity> Type>
  std::shared_ptr<Type> findOrAdd(const ActivityKey& key, std::uint32_t userID) {
    if (!activities_.contains(key) && mayStartMore(userID))
      activities_.emplace(key, Entry{std::make_shared<Type>(key, context_), userID});
    return find<Type>(key);
  }

  /// Gives a copy, which may be walked while activities leave the table.
  template <std::derived_from<Activity> Type = Activity>
  std::vector<std::shared_ptr<Type>> all(ActivityKey::Kind kind) const {
    std::vector<std::shared_ptr<Type>> ofKind;
    for (const auto& [key, entry] : activities_) {
      if (key.kind == kind) ofKind.push_back(std::static_pointer_cast<Type>(entry.activity));
    }
    return ofKind;
  }

  void remove(const ActivityKey& key) { activities_.erase(key); }
  std::size_t size() const { return activities_.size(); }

 private:
  struct Entry {
    std::shared_ptr<Activity> activity;
    std::uint32_t starterID = 0;  ///< The user whose client has started it.
  };

  bool mayStartMore(std::uint32_t userID) const;
  void removeIfOff(const Activity& activity);

  const Activity::Context context_;
  std::map<ActivityKey, Entry> activities_;
};

}  // namespace peerlink
