/*
 * Keeps dates and counters in one dictionary behind one mutex, and tells how old a date is. Both
 * age queries and the budget check in `spend` go through the two helpers below, for which a
 * missing value, a number and a future date alike have no age. `refund` removes a stamp, and is
 * itself limited by a stamp under a second key.
 */
#include "radiostatd/Recovery/StampBook.h"

#include "platform/queue/Time.h"

namespace radiostatd {
namespace {

std::optional<double> ageInSeconds(const Value& stamp) {
  const auto* date = stamp.get<Date>();
  if (!date) return std::nullopt;
  const auto age = referenceTime() - date->referenceTime;
  return age >= 0 ? std::optional{age} : std::nullopt;
}

std::optional<std::uint64_t> ageInMinutes(const Value& stamp) {
  const auto age = ageInSeconds(stamp);
  if (!age) return std::nullopt;
  const TimeInterval interval = std::chrono::duration<double>{*age};
  // Integer division drops the remainder, so an age of 119 s is 1 minute.
  return std::chrono::nanoseconds{interval.nanoseconds()} / 1min;
}

}  // namespace

Dictionary StampBook::entries() const {
  const std::lock_guard lock{mutex_};
  return entries_;
}

void StampBook::restore(Dictionary entries) {
  const std::lock_guard lock{mutex_};
  entries_ = std::move(entries);
}

Value StampBook::get(std::string_view key) const {
  const std::lock_guard lock{mutex_};
  return entries_[key];
}

void StampBook::set(std::string_view key, std::int32_t number) {
  const std::lock_guard lock{mutex_};
  entries_.set(key, number);
}

std::int32_t StampBook::bump(std::string_view key) {
  const std::lock_guard lock{mutex_};
  // A missing counter counts as 0, so the first call stores 1 and returns 0.
  const auto former = entries_[key].number<std::uint32_t>().value_or(0);
  entries_.set(key, static_cast<std::int32_t>(former + 1));
  return static_cast<std::int32_t>(former);
}

void StampBook::stamp(std::string_view key) {
  const std::lock_guard lock{mutex_};
  entries_.set(key, Date{referenceTime()});
}

std::optional<double> StampBook::secondsSince(std::string_view key) const { return ageInSeconds(get(key)); }

std::optional<std::uint64_t> StampBook::minutesSince(std::string_view key) const { return ageInMinutes(get(key)); }

bool StampBook::spend(std::string_view key, std::uint64_t minutes) {
  const Date present{referenceTime()};
  std::unique_lock lock{mutex_};
  const auto previous = entries_[key];
  // Without a usable date the age is taken as exactly `minutes`, which passes. For 360 minutes, an
  // age of 359 is refused and 360 is allowed. Check and stamp share one lock, or two threads could
  // both spend the same budget.
  const bool isAllowed = ageInMinutes(previous).value_or(minutes) >= minutes;
  if (isAllowed) entries_.set(key, present);
  lock.unlock();
  logger.log("key:{} previousWD_TS:{} currentWD_TS:{} recommendation:{}", key, previous, present,
             isAllowed ? "YES" : "NO");
  return isAllowed;
}

void StampBook::refund(std::string_view key) {
  constexpr std::uint64_t minutesPerDay = 24h / 1min;
  // `spend` locks the mutex itself, so it has to return before the lock below is taken.
  if (!spend(fmt::format("{}_refund", key), minutesPerDay)) return;
  const std::lock_guard lock{mutex_};
  entries_.remove(key);
}

}  // namespace radiostatd
