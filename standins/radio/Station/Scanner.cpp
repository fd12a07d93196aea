#include "standins/radio/Station/Scanner.h"

#include "standins/radio/Base/Channels.h"
#include "standins/radio/Base/Writer.h"

namespace standins::radio {

using namespace drvbus;

namespace {

using Result = morvane80211_scan_result;

constexpr auto timePerChannel = 20ms;
constexpr std::int16_t beaconInterval = 100;
constexpr std::uint8_t rates[] = {6, 9, 12, 18, 24, 36, 48, 54};  // Mbit/s

namespace element {
enum : std::uint8_t { ssid = 0, rates = 1, dsParameters = 3, htCapabilities = 45, rsn = 48, htOperation = 61 };
}

/// This RSN element body offers CCMP with a pre-shared key.
constexpr std::uint8_t wpa2Personal[] = {1,    0, 0x00, 0x0F, 0xAC, 4,    1,    0, 0x00, 0x0F,
                                         0xAC, 4, 1,    0,    0x00, 0x0F, 0xAC, 2, 0,    0};
/// These HT capabilities offer 20 MHz and two streams.
constexpr std::array<std::uint8_t, 26> htCapabilities{0x2C, 0x00, 0x1B, 0xFF, 0xFF};

ByteString elementsOf(const Network& network, ByteView ssid) {
  Writer out;
  const auto add = [&](std::uint8_t id, ByteView body) { out.u8(id).u8(body.size()).bytes(body); };
  Writer halfMegabits;
  for (const auto rate : rates) halfMegabits.u8(2 * rate);

  add(element::ssid, ssid);
  add(element::rates, halfMegabits.view());
  add(element::dsParameters, bytesOf(network.channel));
  add(element::htCapabilities, htCapabilities);
  if (!network.password.empty()) add(element::rsn, wpa2Personal);
  add(element::htOperation, std::array<std::uint8_t, 22>{network.channel});
  return out.bytes(network.furtherElements).take();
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

Result scanResultOf(const Network& network, bool isProbed) {
  Result result{.version = 1,
                .channel = channelRecord(network.channel),
                .noise = noiseFloor,
                .rssi = network.signalStrength,
                .beacon_interval = beaconInterval,
                .capabilities = Result::ess,
                .bssid = network.bssid,
                .num_rates = std::size(rates)};
  std::ranges::copy(rates, result.rates.begin());
  if (!network.password.empty()) result.capabilities |= Result::privacy;
  if (isProbed) result.flags = Result::fromProbeResponse;
  if (isProbed || !network.isClosed) result.ssid_len = copyPrefix(result.ssid, asBytes(network.ssid));
  result.ie_len = copyPrefix(result.elements, elementsOf(network, std::span{result.ssid}.first(result.ssid_len)));
  return result;
}

Scanner::Scanner(Chip& chip, Station& station) : chip_{chip}, station_{station} {
  auto& requests = chip.requests;
  requests.onSet<morvane80211_scan_data>(Request::scanRequest, Role::infrastructure, [this](const auto& record) {
    Filter filter{listedSSIDs(record)};
    if (record.ssid_len != 0 && record.short_ssid == 0) filter.ssids.push_back(ssidIn(record.ssid, record.ssid_len));
    if (record.bssid != MACAddress{}) filter.bssids.push_back(record.bssid);
    return start(record.plan, filter);
  });
  requests.onSet<morvane80211_scan_multiple_data>(
      Request::scanRequestMultiple, Role::infrastructure, [this](const auto& record) {
        return start(record.plan,
                     {listedSSIDs(record), {record.bssids.begin(), std::ranges::find(record.bssids, MACAddress{})}});
      });
  requests.on(Request::scanResult, Direction::get, Role::infrastructure,
              [this](Call& call) { return answerWithNextResult(call); });
}

std::int32_t Scanner::start(const morvane80211_scan_plan& plan, const Filter& filter) {
  if (!chip_.isPowered()) return errors::poweredOff;
  if (plan.num_channels > plan.channels.size()) return errors::invalidArgument;
  if (end_) return errors::busy;

  const auto channels = std::span{plan.channels}.first(plan.num_channels);
  const auto admits = [](const auto& list, const auto& value, auto... projection) {
    return list.empty() || std::ranges::count(list, value, projection...) != 0;
  };
  const bool isCached = plan.scan_type == ScanType::cached;
  results_.clear();
  for (const auto& network : isCached ? chip_.configuration.networks : station_.scan()) {
    if (admits(filter.ssids, network.ssid) && admits(filter.bssids, network.bssid) &&
        admits(channels, network.channel, &morvane80211_channel::channel)) {
      results_.push_back(scanResultOf(network, !filter.ssids.empty()));
    }
  }

  if (isCached) {
    chip_.post(Role::infrastructure, Event::scanDone);
    return 0;
  }
  end_ = chip_.after(timePerChannel * (channels.empty() ? std::size(supportedChannels) : channels.size()), [this] {
    chip_.post(Role::infrastructure, Event::scanDone);
    end_ = {};
  });
  return 0;
}

std::int32_t Scanner::answerWithNextResult(Call& call) {
  if (end_) return errors::busy;
  if (results_.empty()) return errors::inputOutput;
  const auto status = call.answer(bytesOf(results_.front()));
  if (status == 0) results_.pop_front();
  return status;
}

void Scanner::interfaceRemoved(Role role) {
  if (role != Role::infrastructure) return;
  end_ = {};
  results_.clear();
}

}  // namespace standins::radio
