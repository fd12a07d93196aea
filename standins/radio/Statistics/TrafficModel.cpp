/*
 * Computes what a steady, made-up load does on a link of given quality. `setLink` turns the state
 * of the network into flows in frames per second and writes the readings that describe the
 * present. `advance` then multiplies these flows by elapsed time and adds them to the counters.
 * Time before a change must be passed to `advance` before `setLink` replaces the flows, or it
 * would be counted at the new rates.
 */
#include "standins/radio/Statistics/TrafficModel.h"

#include "standins/radio/Base/Channels.h"

namespace standins::radio {
namespace {

struct Demand {
  double framesPerSecond;
  double frameSize;
};
/// The rows are in the order of `AccessCategory`.
constexpr Demand demands[] = {{100, 1200}, {10, 1400}, {50, 1100}, {25, 200}};
constexpr double answerSize = 1400;

constexpr double macEfficiency = 0.6;  // Preambles, gaps and acknowledgements take the rest of the PHY rate.
constexpr double retryLimit = 7;
constexpr double queueLength = 64;
// A beacon is due every 100 * 1024 microseconds, which makes about 9.77 a second.
constexpr double beaconsPerSecond = 1e6 / (100 * 1024);
constexpr double idleLatency = 1, fullQueueLatency = 500;  // These are in milliseconds.

constexpr double megabits(double bytes) { return bytes * 8 / 1e6; }

}  // namespace

void TrafficModel::setLink(const std::optional<Network>& network, bool isResetting, Readings& readings) {
  isJoined_ = network.has_value();
  const auto link = network.value_or(Network{.signalStrength = noiseFloor, .rate = 0});
  const auto& fault = link.fault;
  readings.rssi = link.signalStrength;
  readings.snr = std::max(link.signalStrength - noiseFloor, 0);
  // Channel numbers start again from 1 in the 6 GHz band, so the number alone does not tell the
  // band.
  readings.is2_4GHz = isJoined_ && !link.is6GHz && is2_4GHz(link.channel);
  readings.otherCCA = link.channelLoad;
  readings.loss = fault.loss;
  readings.isStalled = !fault.stalled.empty();
  readings.phyRate = link.rate;
  // A rate of 100 Mbit/s with half of the channel taken by others leaves 100 * 0.6 * 50 / 100 = 30
  // Mbit/s.
  readings.capacity = link.rate * macEfficiency * (100 - link.channelLoad) / 100;

  double needed = 0;
  // Answers use the same air as the frames. The four rows need 453,000 bytes a second together, or
  // 3.624 Mbit/s. With a capacity of 1.812 Mbit/s each queue gets half of its frames through to
  // the channel.
  for (const auto [frames, size] : demands) needed += megabits(frames * (size + answerSize));
  const auto shareWithRoom = std::min(readings.capacity / needed, 1.0);

  readings.offeredRate = readings.sendRate = receivedPerSecond_ = 0;
  for (std::size_t index = 0; index < flows_.size(); ++index) {
    const auto offered = isJoined_ && !isResetting ? demands[index].framesPerSecond : 0;
    const bool isStalled = std::ranges::count(fault.stalled, static_cast<AccessCategory>(index)) != 0;
    auto& queue = readings.station.queues[index];
    auto& flow = flows_[index];
    // This compares with the flow from the previous call, so it must precede the assignment below.
    // A stall that persists over several calls counts once.
    if (isStalled && !flow.isStalled) ++queue.stalls;

    // With 100 frames offered, a share of 0.5 and a loss of 10 percent, 50 are tried, 5 are lost,
    // 45 are sent and 50 are dropped.
    const auto tried = offered * shareWithRoom, lost = tried * fault.loss / 100;
    flow = isStalled ? Flow{.expired = offered, .isStalled = true}
                     : Flow{.sent = tried - lost, .unacknowledged = lost, .dropped = offered - tried};
    const bool isFull = isStalled || flow.dropped > 0;
    queue.waiting = isFull ? queueLength : 0;
    // An idle queue waits longer on a busy channel: 2 ms at a load of 50 percent. The lower bound
    // of 1 avoids a division by zero at 100 percent.
    queue.latency = isFull ? fullQueueLatency : idleLatency * 100 / std::max(100 - link.channelLoad, 1);

    readings.offeredRate += megabits(offered * demands[index].frameSize);
    readings.sendRate += megabits(flow.sent * demands[index].frameSize);
    // Behind a dead gateway frames are still acknowledged, but no answers come back.
    if (!fault.isGatewayDead) receivedPerSecond_ += flow.sent;
  }
  readings.receiveRate = megabits(receivedPerSecond_ * answerSize);
  readings.ownCCA = isJoined_ ? 100 * (readings.sendRate + readings.receiveRate) / (link.rate * macEfficiency) : 0;
}

void TrafficModel::advance(double seconds, Readings& readings) const {
  const auto milliseconds = seconds * 1000;
  for (std::size_t index = 0; index < flows_.size(); ++index) {
    const auto& flow = flows_[index];
    auto& queue = readings.station.queues[index];
    queue.sent += flow.sent * seconds;
    queue.sentBytes += flow.sent * seconds * demands[index].frameSize;
    // A lost frame has used up its retries, so 5 lost frames add 35.
    queue.retries += flow.unacknowledged * seconds * retryLimit;
    queue.unacknowledged += flow.unacknowledged * seconds;
    queue.expired += flow.expired * seconds;
    queue.dropped += flow.dropped * seconds;

    const auto failures = flow.unacknowledged + flow.expired + flow.dropped;
    // An age stays 0 while its kind of event goes on, and otherwise grows by the elapsed time.
    queue.ageOfSuccess = flow.sent > 0 ? 0 : queue.ageOfSuccess + milliseconds;
    queue.ageOfFailure = failures > 0 ? 0 : queue.ageOfFailure + milliseconds;
    queue.ageOfEnqueue = isJoined_ && !flow.isStalled ? 0 : queue.ageOfEnqueue + milliseconds;
    queue.failedSinceSuccess = flow.sent > 0 ? 0 : queue.failedSinceSuccess + failures * seconds;
  }
  readings.station.received += receivedPerSecond_ * seconds;
  readings.station.receivedBytes += receivedPerSecond_ * seconds * answerSize;

  readings.uptime += milliseconds;
  // Uptime also counts without a network. The rest must not, and `phyRate` is 0 then, which the
  // divisions below could not take.
  if (!isJoined_) return;
  readings.timeJoined += milliseconds;
  // Sending 2 Mbit/s at a PHY rate of 100 Mbit/s takes 20 ms of each second.
  readings.timeSending += milliseconds * readings.sendRate / readings.phyRate;
  readings.timeReceiving += milliseconds * readings.receiveRate / readings.phyRate;
  readings.beacons += beaconsPerSecond * seconds;
}

}  // namespace standins::radio
