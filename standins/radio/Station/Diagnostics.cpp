/*
 * Enters handlers into the chip's request table at construction and answers later calls from them.
 * The handlers look up the station, the configuration and the last trap when a call arrives, so no
 * step has to refresh them after a change. Requests that need a link go through one gate that
 * refuses them without a network. The handlers capture this object, so it has to stay in place
 * while the table can call them.
 */
#include "standins/radio/Station/Diagnostics.h"

#include <fmt/core.h>

#include "standins/radio/Base/Channels.h"
#include "standins/radio/Base/Writer.h"
#include "standins/radio/Station/Announcements.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr std::uint32_t version = 1;

// The signed level goes out as its 32-bit pattern, so -50 becomes 0xFFFFFFCE. It fills the fourth
// and the eighth word.
ByteString signalRecord(std::int32_t level) {
  constexpr std::uint32_t chains = 1, unitDBm = 0;
  return Writer{}.u32(version).u32(chains).u32(unitDBm).u32(level).u32(0).u32(0).u32(0).u32(level).take();
}

// The count goes ahead of the records, so it has to cover both loops. Without the 6 GHz capability
// the second list is an empty view and adds nothing to either.
std::int32_t answerWithChannels(const Chip& chip, Call& call) {
  const auto channels6GHz = chip.has(Capability::band6GHz) ? ByteView{supported6GHzChannels} : ByteView{};
  Writer list;
  list.u32(version).u32(std::size(supportedChannels) + channels6GHz.size());
  for (const auto channel : supportedChannels) list.bytes(bytesOf(channelRecord(channel)));
  for (const auto channel : channels6GHz) list.bytes(bytesOf(channelRecord6GHz(channel)));
  return call.answer(list.view());
}

}  // namespace

Diagnostics::Diagnostics(Chip& chip, const Station& station) : chip_{chip}, station_{station} {
  enterLinkState();
  enterRates();
  enterDumps();
}

template <class F>
void Diagnostics::answerAboutLink(Request number, F read) {
  chip_.requests.on(number, Direction::get, Role::infrastructure, [this, read](Call& call) -> std::int32_t {
    // This check has to come before `read()`, because the readers dereference the network without
    // a check of their own.
    if (!station_.network()) return errors::notConnected;
    // The type of the result decides at compile time: a number goes into the call's value, bytes
    // go into its buffer.
    if constexpr (std::is_integral_v<decltype(read())>) {
      call.value = read();
      return 0;
    } else {
      return call.answer(read());
    }
  });
}

void Diagnostics::enterLinkState() {
  // This one bypasses answerAboutLink(), since having no network is a valid state to report and
  // not an error.
  chip_.requests.on(Request::state, Direction::get, Role::infrastructure, [this](Call& call) {
    constexpr std::int32_t idle = 0, running = 4;
    call.value = station_.network() ? running : idle;
    return 0;
  });
  answerAboutLink(Request::ssid, [this] { return copyOf(asBytes(station_.network()->ssid)); });
  answerAboutLink(Request::bssid, [this] { return copyOf(station_.network()->bssid); });
  answerAboutLink(Request::channel,
                  [this] { return copyOf(bytesOf(morvane80211_channel_data{1, channelOf(*station_.network())})); });
  const auto probe = [this] { return scanResultOf(*station_.network(), chip_.configuration.networks, true); };
  answerAboutLink(Request::currentNetwork, [probe] { return copyOf(bytesOf(probe())); });
  answerAboutLink(Request::accessPointElements, [probe] {
    const auto heard = probe();
    // The element buffer can be longer than its content, so the length goes first and just that
    // many bytes follow.
    return Writer{}.u32(version).u32(heard.ie_len).bytes(std::span{heard.elements}.first(heard.ie_len)).take();
  });
  answerAboutLink(Request::rssi, [this] { return signalRecord(station_.network()->signalStrength); });
  answerAboutLink(Request::noise, [] { return signalRecord(noiseFloor); });
  answerAboutLink(Request::linkQualitySummary, [this] {
    const auto rssi = station_.network()->signalStrength;
    // The second byte is the signal in two's complement, and the last field is its distance from
    // the noise floor: -50 over a floor of -90 would give 40.
    return Writer{}.u8(station_.network()->channelLoad).u8(rssi).u16(rssi - noiseFloor).take();
  });
  for (const auto number : {Request::supportedChannels, Request::hardwareSupportedChannels}) {
    // std::cref makes the handler refer to the chip; std::bind_front would otherwise store a copy.
    chip_.requests.on(number, Direction::get, {}, std::bind_front(answerWithChannels, std::cref(chip_)));
  }
}

void Diagnostics::enterRates() {
  answerAboutLink(Request::rate, [this] { return station_.network()->rate; });
  answerAboutLink(Request::mcs, [] { return linkMCS; });
  // This sets the bits from 0 up to linkMCS. An index of 7 gives (2 << 7) - 1 = 255, the most that
  // the byte can hold.
  answerAboutLink(Request::mcsIndexSet, [] { return Writer{}.u32(version).u8((2 << linkMCS) - 1).take(); });
  answerAboutLink(Request::rateSet, [this] {
    const auto rates = ratesOf(*station_.network());
    Writer list;
    list.u32(version).u16(rates.size()).u16(0);
    // The division drops a half megabit: 11 halves, or 5.5 Mbit/s, are listed as 5.
    for (const auto halfMegabits : rates) list.u32(version).u32(halfMegabits / 2).u32(0);
    return list.take();
  });
}

void Diagnostics::enterDumps() {
  auto& requests = chip_.requests;
  requests.on(Request::trapMiniDump, Direction::get, {}, [this](Call& call) { return call.answer(trapDump()); });
  for (const auto number : {Request::linkQualityDump, Request::linkQualityRingBuffer}) {
    requests.on(number, Direction::get, {}, [this](Call& call) {
      const auto& counts = station_.counts();
      return call.answer(
          Writer{}.u32(version).u32(counts.scans).u32(counts.associations).u32(counts.disassociations).view());
    });
  }
}

/// The dump consists of blocks of tag, length and content, and ends with an empty block.
ByteString Diagnostics::trapDump() const {
  constexpr std::uint32_t textTag = 0, recordTag = 1;
  Writer dump;
  dump.u32(version);
  // Without a reset, the dump is just the version and the empty block. That block shares its tag
  // with the text, so a reader has to recognise the end by the length of 0.
  if (lastTrap_) {
    const auto text = fmt::format("Chip reset at {} us", *lastTrap_);
    dump.u32(textTag).u32(text.size()).bytes(asBytes(text));
    dump.u32(recordTag).u32(sizeof *lastTrap_).u64(*lastTrap_);
  }
  return dump.u32(0).u32(0).take();
}

}  // namespace standins::radio
