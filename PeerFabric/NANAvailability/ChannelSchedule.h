#pragma once

#include "PeerFabric/NANAvailability/TimeBitmap.h"

namespace peerlink {

/// The slots that a user of the radio requests, or is granted, on one channel.
struct ChannelSchedule {
  ChannelInformation channel;
  std::optional<TimeBitmap> availableSlotBitmap;
  std::optional<TimeBitmap> inflexibleSlotBitmap;

  static const ChannelSchedule none;

  std::string description() const {
    auto text = fmt::format("Schedule for {}: ", channel);
    if (availableSlotBitmap) text += fmt::format(" Available Slot Bitmap[{}]", *availableSlotBitmap);
    if (inflexibleSlotBitmap) text += fmt::format(" Inflexible Slot Bitmap[{}]", *inflexibleSlotBitmap);
    return text;
  }

  bool operator==(const ChannelSchedule&) const = default;
};

inline constexpr ChannelSchedule ChannelSchedule::none{};

}  // namespace peerlink
