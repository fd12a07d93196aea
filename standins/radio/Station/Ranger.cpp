#include "standins/radio/Station/Ranger.h"

#include "standins/radio/Base/Channels.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr auto timePerPeer = 50ms;
constexpr double picosecondsPerMetre = 3335.641;

struct Measurement {
  std::uint8_t unused1[6]{};
  std::int16_t rssi{};
  std::uint8_t unused2[16]{};
  std::int32_t roundTripTime{};  ///< In picoseconds.
  std::int16_t channel{};
  std::uint8_t unused3[2]{};
  std::uint64_t timestamp{};
  std::uint8_t unused4[8]{};
};

/// In a request, the token and the address lie at the same offsets, and settings take the place of the other fields.
struct Peer {
  std::uint8_t unused1[26]{};
  MACAddress address{};
  std::uint8_t unused2[8]{};
  std::array<Measurement, 8> measurements{};
  std::uint16_t flags = rangingFlags::initiator;
  std::int16_t status = static_cast<std::int16_t>(RangingStatus::failed);
  float millimetres{};
  std::int16_t standardDeviation{};
  std::uint8_t validCount{};
  std::uint8_t measurementCount{};
  std::uint8_t unused3[12]{};
};

struct PeerList {
  std::uint32_t version = 1;
  std::uint32_t count{};
  std::array<Peer, 4> peers{};
};
static_assert(sizeof(PeerList) == 1800);

struct Capabilities {
  std::uint32_t version = 1;
  std::uint32_t features = 1;
  std::uint32_t channelCount = 1;
  morvane80211_channel channel = channelRecord(secondSocialChannel5GHz);
};

Peer measure(const MACAddress& address, const std::vector<Network>& networks) {
  Peer peer{.address = address};
  const auto network = std::ranges::find(networks, address, &Network::bssid);
  if (network == networks.end() || !network->distance) return peer;
  peer.measurements[0] = {.rssi = network->signalStrength,
                          .roundTripTime = static_cast<std::int32_t>(2 * *network->distance * picosecondsPerMetre),
                          .channel = network->channel,
                          .timestamp = synchronizedTime()};
  peer.flags |= rangingFlags::peerReached;
  peer.status = 0;
  peer.millimetres = *network->distance * 1000;
  peer.validCount = peer.measurementCount = 1;
  return peer;
}

}  // namespace

Ranger::Ranger(Chip& chip) : chip_{chip} {
  auto& requests = chip.requests;
  requests.accept<PeerList>(Request::rangingEnable, std::nullopt);
  requests.onGet(Request::rangingCapabilities, std::nullopt, [] { return Capabilities{}; });
  requests.on(Request::ranging, Direction::set, Role::infrastructure, [this](Call& call) { return startOrStop(call); });
  requests.on(Request::ranging, Direction::get, Role::infrastructure,
              [this](Call& call) { return results_.answerWithNext(call); });
}

/// The call's value is the timeout. A value of 0 stops the run.
std::int32_t Ranger::startOrStop(const Call& call) {
  const auto list = loadPrefix<PeerList>(call.input);
  if (!list || list->count > list->peers.size()) return errors::invalidArgument;
  if (call.value == 0) {
    if (results_.isRunningFor(readerOf(call))) finish(RangingStatus::aborted);
    return 0;
  }
  if (!chip_.isPowered()) return errors::poweredOff;
  if (results_.isRunning()) return errors::busy;
  peerCount_ = list->count;
  PeerList results{.count = peerCount_};
  std::ranges::transform(std::span{list->peers}.first(peerCount_), results.peers.begin(),
                         [&](const Peer& peer) { return measure(peer.address, chip_.configuration.networks); });
  results_.begin(readerOf(call)).push_back(copyOf(bytesOf(results)));
  results_.runUntil(chip_.after(timePerPeer * peerCount_, [this] {
    finish(chip_.isPowered() ? RangingStatus::success : RangingStatus::failed);
  }));
  return 0;
}

void Ranger::finish(RangingStatus status) {
  if (status != RangingStatus::success) results_.discard();
  const morvane80211_ranging_done done{.num_peers = peerCount_, .status = status};
  chip_.post(Role::infrastructure, Event::rangingDone, bytesOf(done));
  results_.end();
}

}  // namespace standins::radio
