#pragma once

#include "PeerFabric/Channels/Band.h"
#include "platform/drvbus/ChannelFlags.h"

namespace peerlink {

/// A bare channel number; 0 is no channel. It knows only the 20 MHz channels of 2.4 and 5 GHz and mistakes a 6 GHz
/// number for one of those, so ask the `ChannelInformation` wherever there is one.
struct Channel {
  std::uint32_t number = 0;

  static const Channel zero;
  static const Channel channel6;
  static const Channel channel44;
  static const Channel channel149;
  static const Channel nanDiscovery2_4GHz;
  static const Channel nanDiscovery5GHz;
  static const Channel nanDiscovery5GHzAlternate;

  constexpr bool is2_4GHz() const { return number >= 1 && number <= platform::drvbus::last2_4GHzChannel; }
  constexpr bool is5GHz() const { return isInBlock(36, 48) || isDFS() || isInBlock(149, 165); }
  constexpr bool isDFS() const { return isInBlock(52, 64) || isInBlock(100, 144); }

  constexpr NANBitmap::Band nanBand() const {
    if (is2_4GHz()) return NANBitmap::BandFlag::band2_4GHz;
    if (is5GHz()) return NANBitmap::BandFlag::band5GHz;
    return {};
  }

  /// Two channels that belong to no band are not in the same band.
  constexpr bool isSameBand(Channel other) const { return nanBand().intersects(other.nanBand()); }

  auto operator<=>(const Channel&) const = default;
  std::string description() const { return std::to_string(number); }

 private:
  /// Neighbouring 20 MHz channels of 5 GHz are four numbers apart.
  constexpr bool isInBlock(std::uint32_t first, std::uint32_t last) const {
    return number >= first && number <= last && (number - first) % 4 == 0;
  }
};
BOOST_DESCRIBE_STRUCT(Channel, (), (number))

inline constexpr Channel Channel::zero{0};
inline constexpr Channel Channel::channel6{6};
inline constexpr Channel Channel::channel44{44};
inline constexpr Channel Channel::channel149{149};
inline constexpr Channel Channel::nanDiscovery2_4GHz = channel6;
inline constexpr Channel Channel::nanDiscovery5GHz = channel149;
inline constexpr Channel Channel::nanDiscovery5GHzAlternate = channel44;

}  // namespace peerlink
