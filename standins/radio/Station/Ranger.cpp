/*
 * Answers ranging requests from the distances set in the configuration. A set request validates
 * the peer list, works out the results at once, queues them for the reader and starts a run whose
 * length depends on the number of peers. The end of the run posts an event, and the reader fetches
 * the results with a get request. The list has the same layout in both directions, so the
 * structures must keep their exact offsets.
 */
#include "standins/radio/Station/Ranger.h"

#include "standins/radio/Base/Channels.h"

namespace standins::radio {

using namespace drvbus;

namespace {

// A run with 3 peers takes 150 ms.
constexpr auto timePerPeer = 50ms;
// This is the time that light needs for one metre.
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
// The version and the count take 8 bytes and the four peers 448 each: 8 + 4 * 448 = 1800.
static_assert(sizeof(PeerList) == 1800);

struct Capabilities {
  std::uint32_t version = 1;
  std::uint32_t features = 1;
  std::uint32_t channelCount = 1;
  morvane80211_channel channel = channelRecord(secondSocialChannel5GHz);
};

// A peer that is unknown or has no distance keeps the defaults, so its status stays `failed`. At 3
// m, the round trip is 2 * 3 * 3335.641, cut to 20013 ps, and the distance is 3000 mm.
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

Ranger::Ranger(Chip& chip) : Survey{chip} {
  auto& requests = chip.requests;
  requests.accept<PeerList>(Request::rangingEnable, std::nullopt);
  requests.onGet(Request::rangingCapabilities, std::nullopt, [] { return Capabilities{}; });
  requests.on(Request::ranging, Direction::set, Role::infrastructure, [this](Call& call) { return startOrStop(call); });
  requests.on(Request::ranging, Direction::get, Role::infrastructure,
              [this](Call& call) { return answerWithNext(call); });
}

/// The call's value is the timeout. A value of 0 stops the run.
std::int32_t Ranger::startOrStop(const Call& call) {
  const auto list = loadPrefix<PeerList>(call.input);
  // The bound protects the span over the peers below. It also applies to a request to stop, which
  // needs a valid list too.
  if (!list || list->count > list->peers.size()) return errors::invalidArgument;
  if (call.value == 0) {
    // A reader can't stop the run of another one; its request succeeds without effect.
    if (!isRunningFor(readerOf(call))) return 0;
    // The status has to be set before the run finishes, because reportEnd() goes by it.
    outcome_.status = RangingStatus::aborted;
    finish();
    return 0;
  }
  // This comes after the stop, which therefore doesn't depend on the power.
  if (!chip_.isPowered()) return errors::poweredOff;
  if (isRunning()) return errors::busy;
  outcome_ = {.num_peers = list->count};
  PeerList results{.count = list->count};
  std::ranges::transform(std::span{list->peers}.first(list->count), results.peers.begin(),
                         [&](const Peer& peer) { return measure(peer.address, chip_.configuration.networks); });
  // One record holds the results for the whole list, so a single fetch gets them. They show the
  // distances at the start of the run.
  begin(readerOf(call)).push_back(copyOf(bytesOf(results)));
  runFor(timePerPeer * list->count);
  return 0;
}

void Ranger::reportEnd() {
  // A loss of power overrides the status set earlier. Results are kept on success alone, but the
  // event goes out in either case, so the client learns of the end.
  if (!chip_.isPowered()) outcome_.status = RangingStatus::failed;
  if (outcome_.status != RangingStatus::success) discard();
  chip_.post(Role::infrastructure, Event::rangingDone, bytesOf(outcome_));
}

}  // namespace standins::radio
