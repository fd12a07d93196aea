#include "PeerFabric/NANAvailability/TimeBitmap.h"

namespace peerlink {
namespace {

constexpr std::size_t slotLength = 16;  // In time units.
constexpr std::size_t slotsPerGroup = 8;
constexpr std::size_t groupLength = slotLength * slotsPerGroup;
constexpr std::size_t groupCount = TimeBitmap::length.rawValue / groupLength;

std::size_t slotAt(NANTimeUnit position) {
  if (position >= TimeBitmap::length) fatal("A time bitmap has no slot at this position");
  return position.rawValue / slotLength;
}

std::size_t groupAt(NANTimeUnit position) { return slotAt(position) / slotsPerGroup; }

/// Expands the bitmap to one bit for each slot and applies its start offset. The result has an extra byte only if a set
/// bit falls into it.
ByteString groupsOf(const NANBitmap::Time& time) {
  const auto bitDuration = time.control.bitDuration();
  if (!bitDuration) throwIncorrectType();
  const std::size_t slotsPerBit = timeUnits(*bitDuration).rawValue / slotLength;
  const std::size_t firstSlot = time.control.startOffset().rawValue / slotLength;
  const std::size_t slotCount = time.bitmapData.size() * 8 * slotsPerBit;

  ByteString groups((firstSlot + slotCount) / slotsPerGroup + 1);
  for (std::size_t slot = 0; slot < slotCount; ++slot) {
    if (platform::isBitSetInBytes(time.bitmapData, slot / slotsPerBit))
      platform::setBitInBytes(groups, firstSlot + slot);
  }
  if (groups.back() == 0) groups.pop_back();
  return groups;
}

}  // namespace

TimeBitmap TimeBitmap::fromNANBitmap(const NANBitmap::Time& time) {
  const auto groups = groupsOf(time);
  const bool isOnePeriod = groups.size() * groupLength == timeUnits(time.control.period()).rawValue;
  const bool repeats = isOnePeriod && !groups.empty() && groups.size() < groupCount;
  if (!repeats && groups.size() != groupCount) throwLengthOutOfBounds();

  std::array<Slot, groupCount> all{};
  for (std::size_t index = 0; index < groupCount; ++index) all[index] = Slot{groups[index % groups.size()]};
  return TimeBitmap{all};
}

TimeBitmap TimeBitmap::periodic(NANTimeUnit::SchedulePeriod period, std::span<const Slot> groups) {
  NANBitmap::Time time{NANBitmap::Time::Control::of(bitDuration, period)};
  for (const auto slots : groups) time.bitmapData.push_back(rawValue(slots));
  return fromNANBitmap(time);
}

NANBitmap::Time TimeBitmap::nanBitmap() const {
  return {NANBitmap::Time::Control::of(bitDuration, NANTimeUnit::SchedulePeriod::period1024), encoded()};
}

ByteString TimeBitmap::encoded(NANTimeUnit from, NANTimeUnit to) const {
  ByteString groups((to - from).rawValue / groupLength);
  for (std::size_t index = 0; index < groups.size(); ++index) {
    groups[index] = rawValue(group(from + NANTimeUnit{index * groupLength}));
  }
  return groups;
}

bool TimeBitmap::isSet(NANTimeUnit position) const { return (slots_ >> slotAt(position) & 1) != 0; }

void TimeBitmap::set(NANTimeUnit position, bool isOn) {
  const TimeBitmap slot{std::uint64_t{1} << slotAt(position)};
  isOn ? insert(slot) : remove(slot);
}

TimeBitmap::Slot TimeBitmap::group(NANTimeUnit position) const {
  return Slot{platform::bytesOf(slots_)[groupAt(position)]};
}

void TimeBitmap::setGroup(NANTimeUnit position, Slot slots) {
  platform::mutableBytesOf(slots_)[groupAt(position)] = rawValue(slots);
}

std::string TimeBitmap::description() const {
  return fmt::format("0-{} TU: {}", length.rawValue, hexString(platform::bytesOf(slots_)));
}

}  // namespace peerlink
