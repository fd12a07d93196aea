#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"

namespace peerlink {

/// A global operating class of IEEE 802.11 Annex E: channels of one band and width. Both links name channels by it.
struct OperatingClass {
  std::uint8_t number{};
  /// The flags of the class's channels, before `ChannelInformation` adds the band and DFS flags.
  ChannelInformation::Flags flags;
  /// The channel numbers in ascending order. The 80 and 160 MHz classes, and class 132, list their centre channels.
  ByteView channels;

  /// Null for a class that the table lacks.
  static const OperatingClass* find(std::uint8_t number);

  /// The position of a channel in `channels`.
  std::optional<std::size_t> indexOf(Channel channel) const;

  /// How many 20 MHz channels can be the primary of a block: 4 at 80 MHz, 8 at 160 MHz, else 0.
  unsigned blockSize() const;
  /// The 20 MHz channel at `position`, lowest first, of the block around `center`.
  Channel blockMember(std::uint8_t center, unsigned position) const;

  struct Place {
    std::size_t block;
    unsigned position;
  };
  /// Where a 20 MHz channel lies among the blocks of the class.
  std::optional<Place> placeOf(Channel primary) const;
};

/// The classes that the daemon knows. A lookup takes the first that fits, so their order matters.
std::span<const OperatingClass> operatingClassTable();

/// Gives the channel that a peer names by class and number, with the flags of the class. An 80 MHz channel is named by
/// its primary channel, and a 160 MHz channel by that or its centre.
std::optional<ChannelInformation> resolveChannel(std::uint8_t operatingClass, std::uint8_t number);

}  // namespace peerlink
