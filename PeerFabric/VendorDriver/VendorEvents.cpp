/*
 * Turns the bytes of one chip event into a NANEvent. readEvent takes the fixed header, drops event
 * types and reasons it does not handle, and lets the reason decide how the same decoder goes on.
 * Where an event can carry receive metadata, that is consumed first; then comes one XTLV, whose
 * record and trailing bytes fill the result. All steps share the decoder's cursor, so their order
 * is the order of the bytes. Malformed input ends in a thrown WiFiError, while an event of no
 * interest gives none.
 */
#include "PeerFabric/VendorDriver/VendorEvents.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/VendorDriver/EventRecords.h"
#include "PeerFabric/WlanCtlDriver/RecordFields.h"

namespace peerlink::vendor {
namespace {

using TerminationReason = hopkit::WiFiAwareTerminationReason;
using XTLV = TypeLengthValue<std::uint16_t, std::uint16_t>;

// Reads a record at the cursor and moves past its sizeof, so a Record must match the chip's byte
// layout exactly. Too few remaining bytes throw.
template <class Record>
Record take(BinaryDecoder& in) {
  return load<Record>(in.readData(sizeof(Record)));
}

/// The part of an event's header that tells its kind.
struct VendorEventMessage {
  std::int32_t eventType;
  wl_nan_events reason;

  // Takes the whole header, not just the two fields kept, so that the cursor then stands at the
  // metadata or the XTLV.
  static VendorEventMessage read(BinaryDecoder& in) {
    const auto header = take<wl_event_msg_t>(in);
    return {header.event_type.value(), wl_nan_events{header.reason.value()}};
  }

  bool isNANEvent() const {
    constexpr std::array nanEventTypes{100, 158, 159};
    return std::ranges::count(nanEventTypes, eventType) > 0;
  }
};

/// How the frame behind an event was received.
struct Reception {
  ChannelInformation channel;
  std::int64_t rate = 0;
  RSSI rssi;

  /// When an event has no metadata, its XTLV comes next. No type of such an XTLV reads as one of the two versions.
  static Reception read(BinaryDecoder& in) {
    const auto from = [](const auto& metadata) {
      return Reception{ChannelInformation{metadata.channel.value()}, metadata.rate.value(), {metadata.rssi.value()}};
    };
    // Peeks through a copy of the decoder, because the version is itself part of the record that
    // is taken next.
    const auto version = BinaryDecoder{in}.readBigEndian<std::uint16_t>();
    if (version == 1) return from(take<ReceiveFrameHeaderV1>(in));
    if (version == 2) return from(take<wl_event_rx_frame_data_v2>(in));
    throwIncorrectType();
  }

  /// Gives zeros, and leaves the cursor where it is, when there is no readable metadata.
  static Reception readIfPresent(BinaryDecoder& in) {
    // Truncated metadata is caught here as well, but the XTLV read that follows starts from the
    // same bytes and judges them.
    try {
      return read(in);
    } catch (const WiFiError&) {
      return {};
    }
  }
};

/// The record in an event's XTLV, with the bytes behind it.
template <class Record>
struct EventValue : Record {
  ByteView rest;

  static EventValue read(BinaryDecoder& in) {
    const auto element = in.read<XTLV>();
    // The event's reason picks the record, but the XTLV states its own type. On a mismatch the
    // bytes must not be read as this record.
    if (Element{element.type} != Record::element) throwIncorrectType();
    BinaryDecoder value{element.data};
    return {take<Record>(value), value.readRest()};
  }

  // The record itself says how long its tail is. Fewer bytes in the XTLV throw, and surplus ones
  // are ignored. A record needs tailLength just where tail is called, since members of a template
  // are instantiated on use.
  ByteView tail() const { return BinaryDecoder{rest}.readData(this->tailLength()); }
};

using DatapathValue = EventValue<wl_nan_ev_datapath_cmn>;

/// The XTLVs that follow a record. Unlike the event's own XTLV, they are padded.
class NestedElements {
 public:
  // A value of 5 bytes, for example, is followed by 3 bytes of padding before the next element
  // starts.
  explicit NestedElements(ByteView bytes)
      : elements_{BinaryDecoder{bytes, BinaryDecoder::TLVDecodingStrategy::fourByteAligned}.readList<XTLV>()} {}

  /// Gives the value of the first element of that type.
  std::optional<ByteView> find(Element type) const {
    const auto found = std::ranges::find(elements_, rawValue(type), &XTLV::type);
    return found != elements_.end() ? std::optional{found->data} : std::nullopt;
  }

  /// Gives none, too, when the value is shorter than the record.
  template <class Record>
  std::optional<Record> record(Element type) const {
    return platform::loadPrefix<Record>(find(type).value_or(ByteView{}));
  }

 private:
  std::vector<XTLV> elements_;
};

NANAttribute::List attributesIn(ByteView bytes) {
  BinaryDecoder in{bytes};
  return NANAttribute::readList(in);
}

// A datapath event carries its attributes in an action frame among the nested elements. Without
// that element the list is empty, but an element that overruns the tail throws.
NANAttribute::List attributesOf(const DatapathValue& value) {
  const auto frame = NestedElements{value.tail()}.find(Element::actionFrame);
  return frame ? decodeValue<NANActionFrame::Header>(*frame).attributes : NANAttribute::List{};
}

NANDatapath::DatapathType typeOf(const DatapathValue& value) {
  return value.type == value.multicastType ? NANDatapath::DatapathType::multicast : NANDatapath::DatapathType::unicast;
}

std::optional<NANManagementFrameType> frameTypeOf(std::uint8_t code) {
  using Discovery = NANManagementFrameType::ServiceDiscovery;
  using enum NANActionFrameSubtype;
  // The vendor counts these from 1.
  static constexpr NANManagementFrameType types[] = {
      Discovery::publish, Discovery::subscribe,       Discovery::followUp, datapathRequest, datapathResponse,
      datapathConfirm,    datapathKeyInstall,         datapathTerminate,   scheduleRequest, scheduleResponse,
      scheduleConfirm,    scheduleUpdateNotification, rangingRequest,      rangingResponse, rangingTermination,
      rangingReport,      vendorSpecificActionFrame};
  // Zero must be refused, since code - 1 would then index before the array. Code 5 gives types[4],
  // datapathResponse, and 17 is the last code with an entry.
  if (code == 0 || code > std::size(types)) return std::nullopt;
  return types[code - 1];
}

// Either field can report success: status success wins whatever the reason, and a status that is
// neither success nor failure counts as success if the reason says so. A failure whose reason is
// success or unlisted falls through to the log and the throw.
NANTransferCompleteStatus statusOf(const wl_nan_event_txs& record) {
  using Status = wl_nan_event_txs::Status;
  using Reason = wl_nan_event_txs::Reason;
  if (record.status == Status::failure) {
    if (record.reason_code == Reason::timeout) return NANTransferCompleteStatus::timedOut;
    if (record.reason_code == Reason::dropped) return NANTransferCompleteStatus::dropped;
    if (record.reason_code == Reason::retriesExceeded) return NANTransferCompleteStatus::retriesExceeded;
  } else if (record.status == Status::success || record.reason_code == Reason::success) {
    return NANTransferCompleteStatus::success;
  }
  driverLogger.logError("Failed to convert status: {}, reason: {} into NANTransferCompleteStatus",
                        rawValue(record.status), rawValue(record.reason_code));
  throwIncorrectType();
}

// Reasons other than timeout and user request, unknown ones included, count as a chip failure.
TerminationReason reasonOf(const InstanceEnded& record) {
  if (record.reason == InstanceEnded::Reason::timeout) return TerminationReason::timedOut;
  if (record.reason == InstanceEnded::Reason::userRequest) return TerminationReason::userRequested;
  return TerminationReason::chipFailure;
}

NANDiscoveryResultEvent readDiscoveryResult(BinaryDecoder& in) {
  // Must come first, as it moves the cursor past the metadata to the XTLV. Without metadata the
  // event reports an RSSI of 0.
  const auto reception = Reception::readIfPresent(in);
  const auto value = in.read<EventValue<wl_nan_event_disc_result>>();
  return {value.sub_id, value.pub_id, value.pub_mac, reception.rssi, attributesIn(value.tail())};
}

NANPublishRepliedEvent readPublishReplied(BinaryDecoder& in) {
  const auto reception = Reception::readIfPresent(in);
  const auto value = in.read<EventValue<wl_nan_event_replied>>();
  return {value.pub_id, value.sub_id, value.sub_mac, reception.rssi, attributesIn(value.tail())};
}

// Reads no metadata, so the XTLV must directly follow the header.
NANEvent readInstanceEnded(BinaryDecoder& in) {
  const auto value = in.read<EventValue<InstanceEnded>>();
  switch (value.serviceType) {
    case InstanceEnded::ServiceType::publish:
      return NANPublishTerminatedEvent{value.instanceID, reasonOf(value)};
    case InstanceEnded::ServiceType::subscribe:
      return NANSubscribeTerminatedEvent{value.instanceID, reasonOf(value)};
  }
  driverLogger.logError("Failed to convert {} into service type", rawValue(value.serviceType));
  throwIncorrectType();
}

NANFollowUpReceivedEvent readFollowUp(BinaryDecoder& in) {
  // Called just to skip the metadata; the signal strength comes from the record's own fup_rssi.
  Reception::readIfPresent(in);
  const auto value = in.read<EventValue<wl_nan_ev_receive>>();
  return {value.local_id, value.remote_id, value.remote_addr, {value.fup_rssi}, attributesIn(value.tail())};
}

NANBeaconEvent readBeacon(BinaryDecoder& in) {
  // Metadata is required here, unlike for discovery results: without it this read throws.
  const auto reception = in.read<Reception>();
  const auto value = in.read<EventValue<wl_nan_ev_rx_bcn>>();
  // The high word is widened before the shift, as shifting a 32-bit value by 32 is undefined. High
  // 2 and low 1 give 0x200000001.
  const auto tsf = std::uint64_t{value.tsf.tsf_h} << 32 | value.tsf.tsf_l;
  return {decodeValue<NANBeacon>(value.tail()),
          {.rssi = reception.rssi, .channel = reception.channel, .rate = reception.rate, .tsf = {tsf}}};
}

// The peer sent the request, so peer_nmi is the initiator's management address. In responseEvent
// the same field belongs to the responder.
NANDataRequestReceivedEvent requestEvent(const DatapathValue& value) {
  return {.datapathID = value.ndp_id,
          .publishID = value.pub_id,
          .initiatorManagementAddress = value.peer_nmi,
          .initiatorDataAddress = value.initiator_ndi,
          .attributes = attributesOf(value)};
}

NANDataResponseReceivedEvent responseEvent(const DatapathValue& value) {
  return {.datapathID = value.ndp_id,
          .publishID = value.pub_id,
          .initiatorDataAddress = value.initiator_ndi,
          .responderDataAddress = value.responder_ndi,
          .responderManagementAddress = value.peer_nmi,
          .attributes = attributesOf(value)};
}

NANDataConfirmReceivedEvent confirmEvent(const DatapathValue& value) {
  // A status outside the enumeration is passed on as continued instead of failing the event.
  return {.datapathID = value.ndp_id,
          .status = fromRaw<NANDatapath::Status>(value.status).value_or(NANDatapath::Status::continued),
          .initiatorDataAddress = value.initiator_ndi,
          .initiatorManagementAddress = value.peer_nmi,
          .attributes = attributesOf(value)};
}

NANDataEstablishedEvent establishedEvent(const DatapathValue& value) {
  return {value.ndp_id, value.initiator_ndi, typeOf(value), value.responder_ndi};
}

NANDataTerminationEvent terminationEvent(const DatapathValue& value, TerminationReason reason) {
  return {value.ndp_id, value.initiator_ndi, typeOf(value), reason};
}

std::optional<NANEvent> readDatapathStatus(BinaryDecoder& in) {
  const auto value = in.read<DatapathValue>();
  // Other statuses are dropped without a log entry.
  if (value.status != value.timedOutStatus) return std::nullopt;
  return terminationEvent(value, TerminationReason::timedOut);
}

std::optional<NANEvent> readTransmitStatus(BinaryDecoder& in) {
  const auto value = in.read<EventValue<wl_nan_event_txs>>();
  const NestedElements elements{value.tail()};
  // Converted before it is known which frame the status concerns, so an unreadable status throws
  // even where the event would have been dropped.
  const auto status = statusOf(value);

  // A datapath element takes precedence over follow-up elements. If its frame code is unknown, the
  // event is dropped rather than tried as a follow-up.
  if (const auto datapath = elements.record<wl_nan_data_dp_txs>(Element::datapathTransmitStatus)) {
    if (const auto type = frameTypeOf(value.type)) {
      return NANDataManagementFrameTransferCompleteEvent{datapath->ndp_id, datapath->indi, *type, status};
    }
    driverLogger.logError("Failed to convert {} into a management frame type", value.type);
    return std::nullopt;
  }
  const auto followUp = elements.record<FollowUpTransmitStatus>(Element::followUpTransmitStatus);
  const auto peer = elements.record<WiFiAddress>(Element::peerAddress);
  if (!followUp || !peer) return std::nullopt;
  return NANFollowUpTransferCompleteEvent{followUp->localInstanceID, followUp->peerInstanceID, *peer, status};
}

NANDataHostAssistRequest readHostAssistRequest(BinaryDecoder& in) {
  const auto value = in.read<EventValue<wl_nan_host_assist_req>>();
  auto frameType = frameTypeOf(value.frm_type);
  // A vendor-specific frame is reported without a frame type. An unknown code is none already,
  // compares unequal and stays none.
  if (frameType == NANManagementFrameType{NANActionFrameSubtype::vendorSpecificActionFrame}) frameType.reset();
  return {.datapathID = value.indp_id,
          .publishID = value.pub_id,
          .initiatorManagementAddress = value.peer_nmi,
          .initiatorDataAddress = value.initiator_ndi,
          .frameType = frameType,
          .reason = countedFromOne<NANDataHostAssistRequest::Reason>(value.reason)};
}

NANOOBActionFrameTrasmitStatus readOutOfBandFrameStatus(BinaryDecoder& in) {
  using Status = NANOOBActionFrameTrasmitStatus;
  const auto value = in.read<EventValue<OutOfBandFrameStatus>>();
  return {value.token, countedFromOne<Status::Result>(value.status), countedFromOne<Status::Reason>(value.reason)};
}

NANOOBActionFrameReceivedEvent readOutOfBandFrame(BinaryDecoder& in) {
  // The result is unused, but the read moves the cursor to the XTLV and throws if there is no
  // metadata.
  in.read<Reception>();
  const auto value = in.read<EventValue<wl_nan_event_oob_af_rx>>();
  return {.peerAddress = value.sa, .localAddress = value.da, .actionFrame = decodeValue<NANActionFrame>(value.tail())};
}

}  // namespace

std::optional<NANEvent> readEvent(ByteView event) {
  BinaryDecoder in{event};
  const auto message = in.read<VendorEventMessage>();
  if (!message.isNANEvent()) return std::nullopt;

  using enum wl_nan_events;
  switch (message.reason) {
    case discoveryResult:
      return readDiscoveryResult(in);
    case publishReplied:
      return readPublishReplied(in);
    case instanceEnded:
      return readInstanceEnded(in);
    case followUpReceived:
      return readFollowUp(in);
    case clusterChanged:
      return NANClusterChangeEvent{in.read<EventValue<wl_nan_conf_status>>().cid};
    case beacon:
      return readBeacon(in);
    case datapathRequest:
      // Logs the whole event, header included, before decoding, so the bytes are on record even if
      // decoding throws.
      driverLogger.log("Got DP Indication: {}", Deferred{[&] { return hexString(event); }});
      return requestEvent(in.read<DatapathValue>());
    case datapathResponse:
      return responseEvent(in.read<DatapathValue>());
    case datapathConfirm:
      return confirmEvent(in.read<DatapathValue>());
    case datapathEstablished:
      return establishedEvent(in.read<DatapathValue>());
    case datapathEnded:
      // The record's status is not consulted for this reason; a timeout arrives as datapathStatus
      // instead.
      return terminationEvent(in.read<DatapathValue>(), TerminationReason::userRequested);
    case datapathStatus:
      return readDatapathStatus(in);
    case transmitStatus:
      return readTransmitStatus(in);
    case hostAssistRequest:
      return readHostAssistRequest(in);
    case outOfBandFrameStatus:
      return readOutOfBandFrameStatus(in);
    case outOfBandFrame:
      return readOutOfBandFrame(in);
  }
  return std::nullopt;
}

}  // namespace peerlink::vendor
