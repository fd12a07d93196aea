#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/WlanCtlDriver/EventReaders.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;

/// The codes of IEEE 802.11 stand in the low nine bits of their words. The driver's own statuses need sixteen.
IEEE80211StatusAndReason outcomeOf(std::uint32_t status, std::uint32_t reason) {
  const auto standardStatus =
      fromRaw<IEEE80211Status>(bits<0, 9>(status)).value_or(IEEE80211Status::unspecifiedFailure);
  return {fromRaw<IEEE80211Status>(bits<0, 16>(status)).value_or(standardStatus),
          fromRaw<IEEE80211Reason>(bits<0, 9>(reason)).value_or(IEEE80211Reason::unspecified)};
}

InfraAssociationJoinStatus::SubstateInformation substateOf(const morvane80211_join_substate_info& record) {
  const auto stage = [&](std::uint32_t flag, std::int32_t status, std::int32_t reason) {
    return (record.flags & flag) != 0 ? std::optional{outcomeOf(status, reason)} : std::nullopt;
  };
  return {
      .bssid = {record.bssid},
      .authorizationStatus = stage(record.hasAuth, record.authStatus, record.authReason),
      .associationStatus = stage(record.hasAssoc, record.assocStatus, record.assocReason),
      .setSSIDStatus = stage(record.hasSetSsid, record.setSsidStatus, record.setSsidReason),
      .supplicantEventStatus = stage(record.hasSupplEv, record.supplEvStatus, record.supplEvReason),
  };
}

std::vector<Channel> channelsOf(ByteView numbers) {
  std::vector<Channel> channels;
  for (const auto number : numbers) channels.push_back({number});
  return channels;
}

InfraScanStartEvent scanStarted(const morvane80211_nan_infra_scan_start_event_data& record) {
  const auto numbers = usedPart(record.channel_list, record.num_of_24G_channels + record.num_of_5G_channels);
  return {channelsOf(numbers.first(record.num_of_24G_channels)),
          channelsOf(numbers.subspan(record.num_of_24G_channels))};
}

InfraScanCompleteEvent scanCompleted(const morvane80211_nan_infra_scan_complete_event_data& record) {
  return {record.status};
}

InfraAssociationStartEvent associationStarted(const morvane80211_nan_infra_assoc_start_event_data& record) {
  return {channelOf(record.channel)};
}

/// Only the two leading words are read, so that the key behind them is never copied.
std::optional<DriverEvent> authentication(ByteView payload) {
  if (payload.size() != sizeof(morvane80211_message_auth)) throwLengthOutOfBounds();
  const auto words = load<morvane80211_message_assoc>(payload);
  return InfraAuthenticationStatusEvent{outcomeOf(words.status, words.reason)};
}

InfraAssociationStatusEvent association(const morvane80211_message_assoc& record) {
  return {outcomeOf(record.status, record.reason)};
}

InfraAssociationJoinStatus associationDone(const morvane80211_join_status& record) {
  InfraAssociationJoinStatus event{.joinAddress = {record.joinAddr},
                                   .returnValue = record.retVal,
                                   .ieeeStatus = record.ieeeStatus,
                                   .extensionReturnValue = record.extRetVal};
  for (const auto& substate : record.subStateInfo) event.substateInformation.push_back(substateOf(substate));
  return event;
}

InfraAssociationReadyEvent associationReady(const morvane80211_assoc_ready& record) {
  if (record.isIPv6 != 0) return {record.status, IPv6Address{record.addressv6}};
  return {record.status, IPv4Address{record.addressv4}};
}

InfraUpdatedChannelEvent channelChanged(const morvane80211_channel& record) { return {channelOf(record)}; }

WatchdogResetStatus reset(const morvane80211_chip_reset& record) {
  using enum morvane80211_chip_reset::State;
  if (record.state == complete) return WatchdogResetStatus::complete;
  if (record.state == interfaceRemoved) return WatchdogResetStatus::interfaceRemoved;
  if (record.state == interfaceRecreated) return WatchdogResetStatus::interfaceRecreated;
  return WatchdogResetStatus::inProgress;
}

constexpr EventReader infrastructureReaders[] = {
    {Event::infraScanStarted, fixedRecord<scanStarted>},
    {Event::infraScanCompleted, fixedRecord<scanCompleted>},
    {Event::infraAssociationStarted, fixedRecord<associationStarted>},
    {Event::authentication, authentication},
    {Event::association, fixedRecord<association>},
    {Event::associationDone, fixedRecord<associationDone>},
    {Event::associationReady, fixedRecord<associationReady>},
    {Event::channelChanged, fixedRecord<channelChanged>},
    {Event::resetInterface, fixedRecord<reset>},
    {Event::macAddressChanged, always<MACAddressChangedEvent{}>},
    {Event::countryCodeChanged, always<CountryCodeChangedEvent{}>},
};

}  // namespace

std::span<const EventReader> infrastructureEventReaders() { return infrastructureReaders; }

}  // namespace peerlink
