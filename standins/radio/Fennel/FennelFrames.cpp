#include "standins/radio/Fennel/FennelFrames.h"

#include "platform/base/VendorIdentifiers.h"
#include "standins/radio/Base/Channels.h"

namespace standins::radio {
namespace {

constexpr std::uint16_t windowLength = 16;  // In time units (TU) of 1024 microseconds.

Writer synchronizationParameter(const FennelNode& node) {
  constexpr std::uint16_t actionFramePeriod = 976;  // That many TU are one second.
  constexpr std::uint8_t extensions = 3, presenceMode = 4, plainChannelNumbers = 0;
  const auto timeUnits = node.time / 1024;
  const auto remaining = windowLength - timeUnits % windowLength;

  Writer body;
  body.u8(socialChannel5GHz).u16(remaining).u8(socialChannel5GHz).u8(0);
  body.u16(windowLength).u16(actionFramePeriod).u16(0).u16(windowLength).u16(windowLength).u16(remaining);
  body.u8(extensions).u8(extensions).u8(extensions).u8(extensions);
  body.bytes(node.master).u8(presenceMode).u8(0).u16(timeUnits / windowLength).u16(0);
  return body.u8(node.channels.size() - 1).u8(plainChannelNumbers).u8(0).u8(0).u16(0).bytes(node.channels);
}

Writer electionParameter(const FennelNode& node) {
  constexpr std::uint32_t metric = 510;
  const auto hopCount = node.master == node.address ? 0 : 1;
  return Writer{}
      .bytes(node.master)
      .bytes(node.master)
      .u32(0)
      .u32(hopCount)
      .u32(metric)
      .u32(metric)
      .u32(0)
      .u32(0)
      .u32(0);
}

Writer dataPathState(const FennelNode& node) {
  constexpr std::uint16_t hasNetwork = 0x0001, hasInfrastructureAddress = 0x0002, hasFennelAddress = 0x0004,
                          hasCountryCode = 0x0100, hasUnicastOption = 0x1000, hasExtension = 0x8000;
  constexpr std::uint16_t simultaneousDualBand = 0x0010, dfsProxy = 0x0040;

  Writer body;
  body.u16(hasCountryCode | (node.network ? hasNetwork : 0) | hasInfrastructureAddress | hasFennelAddress |
           hasExtension | (node.unicastOption != 0 ? hasUnicastOption : 0));
  body.bytes(node.countryCode.first(2)).u8(0);
  if (node.network) body.bytes(node.network->bssid).u16(node.network->channel);
  body.bytes(node.infrastructureAddress).bytes(node.address);
  if (node.unicastOption != 0) body.u16(sizeof node.unicastOption).u32(node.unicastOption);
  return body.u16((node.isSimultaneousDualBand ? simultaneousDualBand : 0) | (node.isDFSProxy ? dfsProxy : 0));
}

/// This says that the network's channel is on 6 GHz. Peers would take a mere number for a channel of the other bands.
Writer preferredChannels(std::uint8_t infrastructureChannel) {
  constexpr std::uint8_t noFurtherChannels = 0;
  return Writer{}.u32(0).u8(infrastructureChannel).u8(operatingClass6GHz).u8(noFurtherChannels);
}

}  // namespace

Writer masterIndication(const FennelNode& node) {
  constexpr std::uint8_t category = 128, fennelType = 8, subtype = 3, desktop = 1;
  Writer frame;
  frame.u8(category).bytes(deviceVendorOUI).u8(fennelType).u8(fennelVersion).u8(subtype).u8(0);
  frame.u32(node.time).u32(node.time);
  frame.attribute(fennelAttributes::synchronizationParameter, synchronizationParameter(node));
  frame.attribute(fennelAttributes::electionParameter, electionParameter(node));
  frame.attribute(fennelAttributes::dataPathState, dataPathState(node));
  frame.attribute(fennelAttributes::version, Writer{}.u8(fennelVersion).u8(desktop));
  if (node.network && node.network->is6GHz)
    frame.attribute(fennelAttributes::preferredChannels, preferredChannels(node.network->channel));
  return frame;
}

}  // namespace standins::radio
