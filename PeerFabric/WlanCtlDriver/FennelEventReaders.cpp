#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/WlanCtlDriver/EventReaders.h"
#include "platform/text/Unicode.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;

std::optional<DriverEvent> actionFrame(ByteView payload) {
  BinaryDecoder in{payload};
  const auto header = in.read<FennelActionFrame::Header>();
  return FennelActionFrameEvent{in.read<FennelActionFrame::Frame>(), header};
}

/// Only the loss of a peer is reported, because its action frames already show its arrival.
std::optional<DriverEvent> peerPresence(const morvane80211_peer_presence_indication& record) {
  if (record.state != record.lost) return std::nullopt;
  return FennelLostPeerEvent{{record.address}};
}

FennelChannelSequenceEvent channelSequence(const morvane80211_fennel_sync_channel_sequence& record) {
  return {channelSequenceOf(record)};
}

FennelLowLatencyStatisticsEvent lowLatencyStatistics(const morvane80211_fennel_low_latency_statistics_reduced& record) {
  return {FennelStatistics::LowLatencyStatistics::fromReduced(record)};
}

FennelVidcastStatisticsEvent vidcastStatistics(const morvane80211_p2p_vidcast_statistics& record) { return {{record}}; }

FennelSoftAPChannelChangedEvent softAPChannel(const morvane80211_hostap_state& record) {
  return {record.enabled != 0, {record.channel}};
}

FennelThreadCoexistenceEvent threadCoexistence(const morvane80211_p2p_thread_coex_event& record) {
  return {record.channelSeqWith2pt4Ghzband, record.realTimeTrafficStart};
}

/// The report holds a DNS key without a value. Only the key of a browse names a service, so any other is refused.
FennelSoftErrorReport softError(const morvane80211_fennel_service_reg_soft_error_event& record) {
  if (record.serviceNameLen >= record.serviceName.size()) throwLengthOutOfBounds();
  const auto decoded = DNSRecords::decode(usedPart(record.serviceName, record.serviceNameLen));
  const auto* service = std::get_if<DNSRecords::Identifier>(&decoded);
  if (service == nullptr) throwIncorrectType();
  return {*service, record.anomalyBitmap};
}

FennelFailureEvent failure(const morvane80211_fennel_stats_p2p_failure& record) {
  const auto service = platform::fixedFieldText(record.service);
  if (!service) throwIncorrectType();
  return {{platform::repairedUTF8(*service), knownCase<FennelStatistics::Failure::Reason>(record.reason)}};
}

constexpr EventReader fennelReaders[] = {
    {Event::fennelActionFrame, actionFrame},
    {Event::peerPresence, fixedRecord<peerPresence>},
    {Event::fennelSyncStateChanged, always<FennelUpdatedStateEvent{}>},
    {Event::fennelRealtimeModeStart, always<FennelRealtimeModeEvent{.hasStarted = true}>},
    {Event::fennelRealtimeModeEnd, always<FennelRealtimeModeEvent{.hasStarted = false}>},
    {Event::fennelChannelSequenceChanged, fixedRecord<channelSequence>},
    {Event::fennelStatistics, always<FennelUpdatedStatisticsEvent{}>},
    {Event::fennelLowLatencyStatistics, fixedRecord<lowLatencyStatistics>},
    {Event::vidcastStatistics, fixedRecord<vidcastStatistics>},
    {Event::softAPChannelChanged, fixedRecord<softAPChannel>},
    {Event::threadCoexistence, fixedRecord<threadCoexistence>},
    {Event::fennelServiceSoftError, fixedRecord<softError>},
    {Event::fennelP2PFailure, fixedRecord<failure>},
};

}  // namespace

std::span<const EventReader> fennelEventReaders() { return fennelReaders; }

}  // namespace peerlink
