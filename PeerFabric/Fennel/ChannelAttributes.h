#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Channels/ChannelSequence.h"
#include "PeerFabric/Channels/RSSI.h"

/// The attributes that tell which channels the sender visits, and which it would like to.
namespace peerlink::FennelActionFrame {

struct FennelChannelSequenceParameter {
  ChannelSequence channelSequence;  ///< A slot whose class and number make no channel is `ChannelInformation::none`.

  static FennelChannelSequenceParameter read(BinaryDecoder& in);
  bool operator==(const FennelChannelSequenceParameter&) const = default;
};
BOOST_DESCRIBE_STRUCT(FennelChannelSequenceParameter, (), (channelSequence))

struct RealtimeGroup {
  std::uint8_t flags = 0;
  WiFiAddress groupID;
  Channel infrastructureChannel;
  RSSI infrastructureRSSI;
  std::array<ChannelInformation, 4> additionalPreferredChannels;

  static RealtimeGroup read(BinaryDecoder& in);
  bool operator==(const RealtimeGroup&) const = default;
};
BOOST_DESCRIBE_STRUCT(RealtimeGroup, (),
                      (flags, groupID, infrastructureChannel, infrastructureRSSI, additionalPreferredChannels))

struct PreferredChannels {
  struct PreferredChannel {
    ChannelInformation channel;
    std::int8_t txPower = 0;

    static PreferredChannel read(BinaryDecoder& in);
    bool operator==(const PreferredChannel&) const = default;
    BOOST_DESCRIBE_CLASS(PreferredChannel, (), (channel, txPower), (), ())
  };

  ChannelInformation infrastructureChannel;
  std::vector<PreferredChannel> preferredChannels;

  /// Throws `incorrectType` for a channel that is unknown, or preferred and not on 6 GHz.
  static PreferredChannels read(BinaryDecoder& in);
  bool operator==(const PreferredChannels&) const = default;
};
BOOST_DESCRIBE_STRUCT(PreferredChannels, (), (infrastructureChannel, preferredChannels))

}  // namespace peerlink::FennelActionFrame
