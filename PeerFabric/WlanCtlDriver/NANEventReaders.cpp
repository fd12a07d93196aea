#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/WlanCtlDriver/EventReaders.h"
#include "PeerFabric/WlanCtlDriver/RecordFields.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;
using TerminationReason = hopkit::WiFiAwareTerminationReason;

/// The reader of an event whose payload is the header that `convert` takes and the tail whose length it states.
template <auto convert>
std::optional<DriverEvent> withTail(ByteView payload) {
  return [payload]<class Result, HeaderWithTail Header>(Result (*)(const Header&, BinaryDecoder)) {
    if (payload.size() <= sizeof(Header)) throwLengthOutOfBounds();
    BinaryDecoder tail{payload.subspan(Header::tailOffset - sizeof(std::uint16_t))};
    const auto length = tail.u16();
    if (length != tail.remaining()) throwLengthOutOfBounds();
    return convert(load<Header>(payload), tail);
  }(convert);
}

TerminationReason terminationReasonOf(morvane80211_nan_termination_reason reason) {
  using enum morvane80211_nan_termination_reason;
  constexpr morvane80211_nan_termination_reason alternateUserRequest{3};
  if (reason == timeout) return TerminationReason::timedOut;
  if (reason == userRequest || reason == alternateUserRequest) return TerminationReason::userRequested;
  return reason == shutdown ? TerminationReason::daemonTerminated : TerminationReason::chipFailure;
}

TerminationReason terminationReasonOf(morvane80211_nan_data_path_end_reason reason) {
  using enum morvane80211_nan_data_path_end_reason;
  // The driver has several more codes for timeouts, between which the daemon makes no difference.
  constexpr std::array otherTimeoutCodes{5U, 6U, 8U, 10U, 11U, 13U, 16U, 18U};
  if (reason == userRequest) return TerminationReason::userRequested;
  const bool isTimeout = reason == timeout || std::ranges::binary_search(otherTimeoutCodes, rawValue(reason));
  return isTimeout ? TerminationReason::timedOut : TerminationReason::chipFailure;
}

NANRole roleOf(const morvane80211_nan_device_role_changed_event_data& record) {
  using enum morvane80211_nan_device_role;
  if (record.role == anchorMaster) return NANRole::anchorMaster;
  if (record.role == master) return NANRole::master;
  return record.role == nonMaster && record.state == record.sync ? NANRole::nonMasterSync : NANRole::nonMasterNonSync;
}

/// An unreadable frame becomes an empty one, because the event still shows that its sender is alive.
NANActionFrame actionFrameOf(const morvane80211_nan_oob_act_frm_payload& payload) {
  try {
    return decodeValue<NANActionFrame>(usedPart(payload.data, payload.length));
  } catch (const WiFiError&) {
    return NANActionFrame::vendorSpecific(/*isProtected=*/false, {});
  }
}

NANRoleChangeEvent roleChanged(const morvane80211_nan_device_role_changed_event_data& record) {
  return {roleOf(record), record.hopCount};
}

NANClusterChangeEvent clusterChanged(const morvane80211_nan_cluster_changed_event_data& record) {
  return {{record.cluster_id}};
}

NANBeaconEvent beacon(const morvane80211_nan_beacon_recvd_event_data& header, BinaryDecoder tail) {
  const auto tsf = std::uint64_t{header.local_tsf_offset_h} << 32 | header.local_tsf_offset_l;
  return {tail.read<NANBeacon>(),
          {.rssi = {header.rssi}, .channel = channelOf(header.channel), .rate = header.rate, .tsf = {tsf}}};
}

NANPreferredChannelsEvent preferredChannels(const morvane80211_nan_preferred_channels_changed_event& record) {
  NANPreferredChannelsEvent event;
  for (const auto number : record.preferredChannels) {
    if (number != 0) event.channels.push_back({number});
  }
  return event;
}

NANDiscoveryResultEvent discoveryResult(const morvane80211_nan_discovery_result_received_event_data& header,
                                        BinaryDecoder tail) {
  return {header.subscribe_id,
          header.publisher_id,
          {header.peer_nan_address},
          {header.publish_rssi},
          NANAttribute::readList(tail)};
}

NANPublishRepliedEvent publishReplied(const morvane80211_nan_publish_replied_private_event_data& header,
                                      BinaryDecoder tail) {
  return {header.publish_id,
          header.peer_subscriber_id,
          {header.peer_nan_address},
          {header.subscribe_rssi},
          NANAttribute::readList(tail)};
}

NANPublishTerminatedEvent publishTerminated(const morvane80211_nan_publish_terminated_event_data& record) {
  return {record.publish_id, terminationReasonOf(record.reason)};
}

NANSubscribeTerminatedEvent subscribeTerminated(const morvane80211_nan_subscribe_terminated_event_data& record) {
  return {record.subscribe_id, terminationReasonOf(record.reason)};
}

NANFollowUpReceivedEvent followUpReceived(const morvane80211_nan_follow_up_received_event_data& header,
                                          BinaryDecoder tail) {
  return {header.local_service_id,
          header.peer_service_id,
          {header.peer_nan_address},
          {header.follow_up_rssi},
          NANAttribute::readList(tail)};
}

NANFollowUpTransferCompleteEvent followUpComplete(const morvane80211_nan_follow_up_tx_complete_event_data& record) {
  const auto status = fromRaw<NANTransferCompleteStatus>(rawValue(record.status));
  return {record.local_service_id,
          record.peer_service_id,
          {record.peer_nan_address},
          status.value_or(NANTransferCompleteStatus::dropped)};
}

NANOOBActionFrameTrasmitStatus outOfBandStatus(const morvane80211_nan_oob_act_frm_tx_status& record) {
  using Status = NANOOBActionFrameTrasmitStatus;
  return {record.token, countedFromOne<Status::Result>(rawValue(record.result)),
          countedFromOne<Status::Reason>(rawValue(record.reason))};
}

NANOOBActionFrameReceivedEvent outOfBandFrame(const morvane80211_nan_oob_act_frm_rx_data& record) {
  return {
      .peerAddress = {record.srcAddr}, .localAddress = {record.dstAddr}, .actionFrame = actionFrameOf(record.payload)};
}

NANDataRequestReceivedEvent datapathRequest(const morvane80211_nan_dp_request_recvd_event_data& header,
                                            BinaryDecoder tail) {
  return {
      .datapathID = header.dp_id,
      .publishID = header.publish_id,
      .initiatorManagementAddress = {header.initiator_mgmt_address},
      .initiatorDataAddress = {header.initiator_data_address},
      .attributes = NANAttribute::readList(tail),
  };
}

NANDataResponseReceivedEvent datapathResponse(const morvane80211_nan_dp_resp_recvd_event_data& header,
                                              BinaryDecoder tail) {
  return {
      .datapathID = header.dp_id,
      .publishID = header.publish_id,
      .initiatorDataAddress = {header.initiator_data_address},
      .responderDataAddress = {header.responder_data_address},
      .responderManagementAddress = {header.responder_mgmt_address},
      .attributes = NANAttribute::readList(tail),
  };
}

NANDataConfirmReceivedEvent datapathConfirm(const morvane80211_nan_dp_confirm_recvd_event_data& header,
                                            BinaryDecoder tail) {
  return {
      .datapathID = header.dp_id,
      .status = fromRaw<NANDatapath::Status>(rawValue(header.status)).value_or(NANDatapath::Status::rejected),
      .initiatorDataAddress = {header.initiator_data_address},
      .initiatorManagementAddress = {header.initiator_mgmt_address},
      .attributes = NANAttribute::readList(tail),
  };
}

NANDataEstablishedEvent datapathEstablished(const morvane80211_nan_data_path_established_event_data& record) {
  const bool isMulticast = record.type == morvane80211_nan_data_path_established_event_data::Type::multicast;
  return {
      .datapathID = record.dp_id,
      .initiatorDataAddress = {record.initiator_data_address},
      .type = isMulticast ? NANDatapath::DatapathType::multicast : NANDatapath::DatapathType::unicast,
      .responderDataAddress = {record.responder_data_address},
  };
}

NANDataTerminationEvent datapathEnded(const morvane80211_nan_data_path_end_event_data& record) {
  return {record.dp_id,
          {record.initiator_data_address},
          NANDatapath::DatapathType::unicast,
          terminationReasonOf(record.reason)};
}

NANDataHostAssistRequest hostAssist(const morvane80211_nan_dp_host_assist_event_data& record) {
  return {
      .datapathID = record.dp_id,
      .publishID = record.publish_id,
      .initiatorManagementAddress = {record.peer_mgmt_address},
      .initiatorDataAddress = {record.initiator_data_address},
      .frameType = NANManagementFrameType::fromOUIType(record.frame_type, record.frame_subtype),
      .reason = countedFromOne<NANDataHostAssistRequest::Reason>(rawValue(record.reason)),
  };
}

constexpr EventReader nanReaders[] = {
    {Event::nanRoleChanged, fixedRecord<roleChanged>},
    {Event::nanClusterChanged, fixedRecord<clusterChanged>},
    {Event::nanBeacon, withTail<beacon>},
    {Event::nanPreferredChannelsChanged, fixedRecord<preferredChannels>},
    {Event::nanDiscoveryResult, withTail<discoveryResult>},
    {Event::nanPublishReplied, withTail<publishReplied>},
    {Event::nanPublishTerminated, fixedRecord<publishTerminated>},
    {Event::nanSubscribeTerminated, fixedRecord<subscribeTerminated>},
    {Event::nanFollowUpReceived, withTail<followUpReceived>},
    {Event::nanFollowUpTransferComplete, fixedRecord<followUpComplete>},
    {Event::nanOutOfBandActionFrameStatus, fixedRecord<outOfBandStatus>},
    {Event::nanOutOfBandActionFrameReceived, fixedRecord<outOfBandFrame>},
    {Event::nanDatapathRequestReceived, withTail<datapathRequest>},
    {Event::nanDatapathResponseReceived, withTail<datapathResponse>},
    {Event::nanDatapathConfirmReceived, withTail<datapathConfirm>},
    {Event::nanDatapathEstablished, fixedRecord<datapathEstablished>},
    {Event::nanDatapathEnded, fixedRecord<datapathEnded>},
    {Event::nanDatapathHostAssist, fixedRecord<hostAssist>},
    {Event::nanLowLatencyStatistics, fixedRecord<NANEventMetricsMetrics::fromDriverReport>},
};

}  // namespace

std::span<const EventReader> nanEventReaders() { return nanReaders; }

}  // namespace peerlink
