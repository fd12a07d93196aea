#include "standins/radio/Station/Scanner.h"

#include "standins/radio/Base/Channels.h"
#include "standins/radio/Station/Announcements.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr auto timePerChannel = 20ms;

bool isOn(const Network& network, const morvane80211_channel& channel) {
  return channel.channel == network.channel && hasFlag(channel.flags, ChannelFlag::band6GHz) == network.is6GHz;
}

std::string ssidIn(const std::array<std::uint8_t, 32>& field, std::size_t length) {
  return std::string{asText(field).substr(0, length)};
}

std::vector<std::string> listedSSIDs(const auto& record) {
  std::vector<std::string> ssids;
  for (const auto& entry : record.ssids) {
    if (entry.present != 0) ssids.push_back(ssidIn(entry.ssid, entry.length));
  }
  return ssids;
}

}  // namespace

Scanner::Scanner(Chip& chip, Station& station) : Survey{chip}, station_{station} {
  answer<morvane80211_scan_data>(Request::scanRequest, [](const auto& record) {
    Filter filter{listedSSIDs(record)};
    if (record.ssid_len != 0 && record.short_ssid == 0) filter.ssids.push_back(ssidIn(record.ssid, record.ssid_len));
    if (record.bssid != MACAddress{}) filter.bssids.push_back(record.bssid);
    return filter;
  });
  answer<morvane80211_scan_multiple_data>(Request::scanRequestMultiple, [](const auto& record) {
    return Filter{listedSSIDs(record), {record.bssids.begin(), std::ranges::find(record.bssids, MACAddress{})}};
  });
  chip.requests.on(Request::scanResult, Direction::get, Role::infrastructure,
                   [this](Call& call) { return chip_.isPowered() ? answerWithNext(call) : errors::poweredOff; });
}

template <class Record>
void Scanner::answer(Request number, Filter (*filterOf)(const Record&)) {
  chip_.requests.on(number, Direction::set, Role::infrastructure, [this, filterOf](Call& call) {
    const auto record = loadPrefix<Record>(call.input);
    return record ? start(readerOf(call), record->plan, filterOf(*record)) : errors::invalidArgument;
  });
}

std::int32_t Scanner::start(const Reader& reader, const morvane80211_scan_plan& plan, const Filter& filter) {
  if (!chip_.isPowered()) return errors::poweredOff;
  if (plan.num_channels > plan.channels.size()) return errors::invalidArgument;
  if (isRunning()) return errors::busy;

  const auto channels = std::span{plan.channels}.first(plan.num_channels);
  const auto admits = [](const auto& list, const auto& value) {
    return list.empty() || std::ranges::count(list, value) != 0;
  };
  const bool isCached = plan.scan_type == ScanType::cached;
  const bool isProbing = !filter.ssids.empty() && plan.scan_type != ScanType::passive;
  auto& results = begin(reader);
  for (const auto& network : isCached ? station_.networksInRange() : station_.scan()) {
    const auto heardName = isProbing || !network.isClosed ? std::string_view{network.ssid} : "";
    if (admits(filter.ssids, heardName) && admits(filter.bssids, network.bssid) &&
        (channels.empty() || std::ranges::any_of(channels, std::bind_front(isOn, std::cref(network))))) {
      results.push_back(copyOf(bytesOf(scanResultOf(network, chip_.configuration.networks, isProbing))));
    }
  }

  if (isCached) {
    chip_.post(Role::infrastructure, Event::scanDone);
    return 0;
  }
  const auto channelCount = channels.empty() ? std::size(supportedChannels) : channels.size();
  runFor(timePerChannel * channelCount);
  return 0;
}

void Scanner::reportEnd() { chip_.post(Role::infrastructure, Event::scanDone); }

}  // namespace standins::radio
