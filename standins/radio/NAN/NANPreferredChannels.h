#pragma once

#include "standins/radio/Chip/Chip.h"
#include "standins/radio/NAN/NANDataLink.h"

namespace standins::radio {

class Station;

/// Tells the host the preferred channel list (PCL), which names the 5 GHz channels that the datapaths must be served
/// on: those of the access points that this radio and its peers have joined, or else a social channel. Two or more
/// mean that a radio has to switch between channels. Without a datapath the list is empty.
class NANPreferredChannels {
 public:
  NANPreferredChannels(Chip& chip, const Station& station) : chip_{chip}, station_{station} {}

  /// Posts the list if it has changed.
  void update(std::span<const NANDataLink> links);

 private:
  Chip& chip_;
  const Station& station_;
  std::set<std::uint8_t> channels_;
};

}  // namespace standins::radio
