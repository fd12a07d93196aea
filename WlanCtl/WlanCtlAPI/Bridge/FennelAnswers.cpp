#include "WlanCtl/WlanCtlAPI/Bridge/FennelAnswers.h"

#include "WlanCtl/WlanCtlAPI/Fields/FennelFields.h"
#include "WlanCtl/WlanCtlAPI/Fields/Member.h"
#include "platform/drvbus/ChannelFlags.h"

namespace wlanctl {
namespace {

using namespace fields;
using platform::drvbus::ChannelFlag, platform::rawValue;

std::uint32_t flagsOf(const hopkit::WiFiChannel& channel) {
  using enum hopkit::WiFiChannel::Bandwidth;
  const std::pair<bool, ChannelFlag> candidates[] = {
      {channel.is2_4GHz, ChannelFlag::band2_4GHz},
      {channel.is5GHz, ChannelFlag::band5GHz},
      {channel.isDFS, ChannelFlag::dfs},
      {channel.bandwidth == other, ChannelFlag::width10MHz},
      {channel.bandwidth == width20MHz, ChannelFlag::width20MHz},
      {channel.bandwidth == width40MHz, ChannelFlag::width40MHz},
      {channel.bandwidth == width80MHz, ChannelFlag::width80MHz},
      {channel.bandwidth == width160MHz, ChannelFlag::width160MHz},
  };
  std::uint32_t flags = 0;
  for (const auto& [applies, flag] : candidates) flags |= applies ? rawValue(flag) : 0;
  return flags;
}

/// The bridge writes a peer as the getters read it, except that the last bytes of the metric keep what the caller put
/// there.
constexpr auto peerFields = [] {
  auto table = std::to_array(fennelPeerFields);
  std::ranges::find(table, std::string_view{"STATION_FENNEL_ELECTION_METRIC"}, &Field::key)->kind = i32;
  return table;
}();

constexpr std::uint32_t mostPeers = 100;
constexpr Field peerList{fennelPeersOffset,
                         nested(fennelPeerList.size, peerFields).times(mostPeers).countedAt(fennelPeerList.countOffset),
                         ""};

/// The fourth counter of dynamic simultaneous dual band (SDB) has no key of its own and repeats the first.
constexpr Field repeatedStatisticsFields[] = {
    {MEMBER(FennelStatistics, numDynSdbReEntrySuccess), "FENNEL_STATS_DYNSDB_ALLOWED"}};

void fillField(RecordWriter record, const Field& field, const Value& value);

void fillFields(RecordWriter record, Fields table, const auto& dictionary) {
  for (const auto& field : table) fillField(record, field, dictionary[field.key]);
}

void fillOne(platform::MutableBytes bytes, const Kind& kind, const Value& value) {
  using platform::bytesOf, platform::copyPrefix;
  if (kind.form == Kind::Form::integer) {
    copyPrefix(bytes, bytesOf(value.number<std::uint64_t>().value_or(0)));
  } else if (kind.form == Kind::Form::real) {
    copyPrefix(bytes, bytesOf(value.number<double>().value_or(0)));
  } else if (kind.form == Kind::Form::dictionary) {
    fillFields(bytes, {kind.fields, kind.fieldCount}, value);
  } else if (const auto* data = value.get<platform::ByteString>(); data != nullptr && kind.form == Kind::Form::data) {
    copyPrefix(bytes, *data);
  } else if (const auto* text = value.get<std::string>(); text != nullptr && kind.form == Kind::Form::text) {
    std::ranges::fill(bytes, 0);
    copyPrefix(bytes.first(bytes.size() - 1), platform::asBytes(*text));
  }
}

void fillField(RecordWriter record, const Field& field, const Value& value) {
  const auto& kind = field.kind;
  if (kind.capacity == 0) return fillOne(record.bytes(field.offset, kind.size), kind, value);

  const auto entries = entriesOf(value);
  const auto count = std::min<std::uint64_t>(entries.size(), kind.capacity);
  for (std::size_t index = 0; index < count; ++index) {
    fillOne(record.bytes(field.offset + index * kind.size, kind.size), kind, entries[index]);
  }
  record.putBytes(kind.countOffset, platform::bytesOf(count).first(kind.countSize));
}

}  // namespace

platform::drvbus::morvane80211_fennel_sync_channel_sequence channelSequenceRecord(
    std::span<const hopkit::WiFiChannel> sequence) {
  platform::drvbus::morvane80211_fennel_sync_channel_sequence record{};
  for (const auto& channel : sequence.first(std::min(sequence.size(), record.channel.size()))) {
    record.channel[record.length++] = {.channel = channel.channelNumber, .flags = flagsOf(channel)};
  }
  return record;
}

void writePeerDatabase(RecordWriter record, const std::vector<Dictionary>& peers) {
  fillField(record, peerList, Array(peers.begin(), peers.end()));
}

void writeStatistics(RecordWriter record, const Dictionary& statistics) {
  fillFields(record, fennelStatisticsFields, statistics);
  fillFields(record, repeatedStatisticsFields, statistics);
}

}  // namespace wlanctl
