#include "PeerFabric/Fennel/DataPathState.h"

#include "platform/text/Unicode.h"

namespace peerlink::FennelActionFrame {
namespace {

/// The flags are listed in the order in which their fields appear in the attribute.
enum class Flag : std::uint16_t {
  countryCode = 0x0100,
  socialChannelMap = 0x0200,
  infraNetwork = 0x0001,
  infraAddress = 0x0002,
  fennelAddress = 0x0004,
  infraSSID = 0x0008,
  unicastIndication = 0x1000,
  extension = 0x8000,
};

enum class ExtensionFlag : std::uint16_t {
  portUniqueLogID = 0x0001,
  rootLoopFreeCounter = 0x0004,
  simultaneousDualBand = 0x0010,
  counters = 0x0020,
  dfsProxy = 0x0040,
};

constexpr std::size_t countryStringLength = 3;
constexpr std::size_t unusedUnicastBytes = 2;
constexpr std::uint32_t peerCachingBit = 0x1;

std::optional<std::string> readSSID(BinaryDecoder& in) {
  const auto text = asText(in.readData(in.u8()));
  return platform::isValidUTF8(text) ? std::optional<std::string>{text} : std::nullopt;
}

void readUnicastIndication(BinaryDecoder& in, DataPathState& state) {
  in.readData(unusedUnicastBytes);
  const auto word = in.u32();
  state.unicastPeerCachingIndication = (word & peerCachingBit) != 0;
  state.unicastOptions = fromRaw<UnicastMasterIndicationOptions>(word & ~peerCachingBit);
}

void readExtension(BinaryDecoder& in, DataPathState& state) {
  const auto flags = in.read<BitSet<ExtensionFlag>>();
  state.supportsSimultaneousDualBand = flags.contains(ExtensionFlag::simultaneousDualBand);
  state.supportsDFSProxy = flags.contains(ExtensionFlag::dfsProxy);
  state.portUniqueLogID = in.readIf<std::uint16_t>(flags.contains(ExtensionFlag::portUniqueLogID));
  state.rootLoopFreeCounter = in.readIf<std::uint32_t>(flags.contains(ExtensionFlag::rootLoopFreeCounter));
  if (flags.contains(ExtensionFlag::counters)) {
    state.fennelOnSince = std::chrono::milliseconds{in.u32()};
    state.availabilityWindowSequenceNumber = in.u32();
    state.actionFrameUpdateCounter = in.u32();
  }
}

}  // namespace

DataPathState DataPathState::read(BinaryDecoder& in) {
  const auto flags = in.read<BitSet<Flag>>();
  DataPathState state;
  if (flags.contains(Flag::countryCode)) state.countryCode = decodeValue<CountryCode>(in.readData(countryStringLength));
  if (flags.contains(Flag::socialChannelMap)) state.socialChannelMap = Channel{in.u16()};
  if (flags.contains(Flag::infraNetwork)) {
    state.infraBSSID = in.read<WiFiAddress>();
    state.infraChannel = Channel{in.u16()};
  }
  state.infraAddress = in.readIf<WiFiAddress>(flags.contains(Flag::infraAddress));
  state.fennelAddress = in.readIf<WiFiAddress>(flags.contains(Flag::fennelAddress));
  if (flags.contains(Flag::infraSSID)) state.infraSSID = readSSID(in);
  if (flags.contains(Flag::unicastIndication)) readUnicastIndication(in, state);
  if (flags.contains(Flag::extension)) readExtension(in, state);
  return state;
}

}  // namespace peerlink::FennelActionFrame
