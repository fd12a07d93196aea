/*
 * Decodes a received frame and the driver's header in front of it. The fixed fields of a frame are
 * read in order, and the rest is read as elements of type, length and value. Each element's type
 * is looked up in a table, whose function decodes the value into one alternative of the payload
 * variant.
 */
#include "PeerFabric/Fennel/FennelActionFrame.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "PeerFabric/Channels/RecordValues.h"

namespace peerlink::FennelActionFrame {
namespace {

template <class Payload>
FennelAttribute readAs(ByteView value) {
  return {decodeValue<Payload>(value)};
}

struct AttributeType {
  std::uint8_t code;
  FennelAttribute (*read)(ByteView value);
};

constexpr AttributeType attributeTypes[] = {
    {0, readAs<SSTHRequest>},
    {1, readAs<ServiceRequest>},
    {2, readAs<ServiceResponse>},
    {4, readAs<SynchronizationParameter>},
    {5, readAs<DeprecatedElectionParameter>},
    {6, readAs<ServiceParameter>},
    {7, readAs<EnhancedDataRateCapabilities>},
    {12, readAs<DataPathState>},
    {16, readAs<Arpa>},
    {17, readAs<IEEE80211InformationElement>},
    {18, readAs<FennelChannelSequenceParameter>},
    {20, readAs<SyncTreePath>},
    {21, readAs<Version>},
    {22, readAs<PeerMACAddressListBloomFilter>},
    {23, readAs<NANSynchronization>},
    {24, readAs<ElectionParameter>},
    {31, readAs<RealtimeGroup>},
    {33, readAs<PreferredChannels>},
};
// Compares only the counts, so it catches a payload type added without a row, but not a code that
// is listed twice.
static_assert(std::size(attributeTypes) == std::variant_size_v<decltype(FennelAttribute::payload)>);

}  // namespace

FennelAttribute FennelAttribute::read(BinaryDecoder& in) {
  // The whole element is taken before its type is looked up, so after a throw the decoder already
  // stands at the next element.
  const auto element = in.read<AttributeTLV>();
  const auto* type = std::ranges::find(attributeTypes, element.type, &AttributeType::code);
  if (type == std::end(attributeTypes)) throwIncorrectType();
  return type->read(element.data);
}

Frame Frame::read(BinaryDecoder& in) {
  // Braced initializers run from left to right, so their order is the order on the air. The fixed
  // part takes 16 bytes.
  return {.category = in.read<ActionCategory>(),
          .oui = in.read<OUI>(),
          .ouiType = in.u8(),
          .version = in.read<FennelVersion>(),
          .ouiSubtype = in.read<OUISubtype>(),
          .flags = in.u8(),
          .phyTransmissionTime = in.u32(),
          .targetTransmissionTime = in.u32(),
          .attributes = in.readKnown<FennelAttribute>()};
}

Header Header::read(BinaryDecoder& in) {
  using Record = platform::drvbus::morvane80211_act_frm_hdr;
  // The record is read at its full size, padding included.
  const auto record = load<Record>(in.readData(sizeof(Record)));
  return {.macAddress = {record.addr},
          .bssid = {record.bssid},
          .channel = channelOf(record.chan),
          .flags = record.flags,
          .dwellTime = std::chrono::milliseconds{record.dwell_ms},
          .lifetime = std::chrono::milliseconds{record.lifetime_ms},
          .token = record.token,
          .rate = record.rate,
          .rssi = record.rssi,
          .mactime = record.mactime,
          .tsf = record.TSF,
          .chainRSSIPresent = static_cast<std::uint32_t>(record.chain_rssi_present),
          .chainRSSI = record.chain_rssi};
}

}  // namespace peerlink::FennelActionFrame
