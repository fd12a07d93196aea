#include "standins/radio/Statistics/Counters.h"

#include "platform/base/Enumeration.h"
#include "standins/radio/Fennel/FennelDevice.h"
#include "standins/radio/Station/Station.h"
#include "standins/radio/Statistics/Legend.h"

namespace standins::radio {
namespace {

using drvbus::statistics::Format;

double valueOf(const Source& source, const Readings& readings) { return source ? source(readings) : 0; }

std::size_t stepOf(double value, const std::vector<Step>& steps) {
  const auto above = std::ranges::upper_bound(steps.begin() + 1, steps.end(), value, {}, &Step::from);
  return above - steps.begin() - 1;
}

}  // namespace

Counters::Counters(Chip& chip, const Station& station, const FennelDevice& fennel)
    : chip_{chip}, station_{station}, fennel_{fennel} {
  chip.logPipeLegend = logPipeLegend();
  chip.requests.on(drvbus::Request::legendQuery, Direction::get, {}, answerLegendQuery);
  chip.requests.on(drvbus::statistics::sampleRequest, Direction::get, {},
                   [this](Call& call) { return answerSample(call); });
  startAnew();
}

void Counters::interfaceRemoved(Role role) {
  if (role == Role::infrastructure) startAnew();
}

void Counters::startAnew() {
  traffic_ = {};
  readings_ = {};
  readAt_ = now();
  tallies_.clear();
  for (const auto& item : statisticsCatalogue()) {
    for (const auto& channel : item.channels)
      tallies_.push_back({item, channel, std::vector<Tally::Bin>(item.steps.size())});
  }
  catchUp();
}

/// The time since the last call passed under the conditions that were read then.
void Counters::catchUp() {
  const auto before = readings_;
  const auto current = now();
  const auto seconds = (current - std::exchange(readAt_, current)).fractionalSeconds();
  traffic_.advance(seconds, readings_);
  readLinks();

  for (auto& [item, channel, bins, currentBin] : tallies_) {
    if (bins.empty()) continue;
    const auto events = std::max(valueOf(channel.events, readings_) - valueOf(channel.events, before), 0.0);
    if (currentBin) bins[*currentBin].amount += item.format == Format::state ? seconds * 1e6 : events;
    const auto bin = stepOf(valueOf(channel.source, readings_), item.steps);
    if (std::exchange(currentBin, bin) != bin) ++bins[bin].entries;
  }
}

void Counters::readLinks() {
  const auto& network = station_.network();
  traffic_.setLink(network, chip_.isResetting(), readings_);
  readings_.station.isEnabled = chip_.isPowered();
  readings_.station.peers = network.has_value();
  readings_.scans = station_.counts().scans;
  readings_.associations = station_.counts().associations;
  readings_.disassociations = station_.counts().disassociations;
  readings_.wallTime = std::chrono::duration<double, std::milli>{wallClock().time_since_epoch()}.count();

  // Fennel sends only action frames, which use the voice queue.
  const auto activity = fennel_.activity();
  auto& voice = readings_.fennel.queues[rawValue(AccessCategory::voice)];
  voice.sent = static_cast<double>(activity.traffic.sentFrames);
  voice.sentBytes = activity.sentBytes;
  readings_.fennel.received = static_cast<double>(activity.traffic.receivedFrames);
  readings_.fennel.receivedBytes = activity.receivedBytes;
  readings_.fennel.isEnabled = activity.isOn;
  readings_.fennel.peers = static_cast<double>(activity.peers);
}

std::int32_t Counters::answerSample(Call& call) {
  constexpr auto wordSize = sizeof(std::uint64_t);
  if (call.input.size() % wordSize != 0) return errors::invalidArgument;
  catchUp();

  std::vector<std::int64_t> words;
  const auto append = [&](auto value) { words.push_back(static_cast<std::int64_t>(value)); };
  for (auto rest = call.input; !rest.empty(); rest = rest.subspan(wordSize)) {
    const auto index = *loadPrefix<std::uint64_t>(rest) - firstChannelID;
    if (index >= tallies_.size()) return errors::noSuchEntry;
    const auto& tally = tallies_[index];
    if (tally.bins.empty()) append(valueOf(tally.channel.source, readings_));
    for (const auto& bin : tally.bins) {
      append(bin.amount);
      if (tally.item.format == Format::state) append(bin.entries);
    }
  }
  ++readings_.samples;
  return call.answer({reinterpret_cast<const std::uint8_t*>(words.data()), words.size() * wordSize});
}

}  // namespace standins::radio
