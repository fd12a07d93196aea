/*
 * Opens one connection for each driver that the channels name and fetches all of that driver's
 * channels in one call. The constructor groups the channels by driver, in the order in which the
 * drivers first appear. updateSamples relies on that order, because it gives each driver the next
 * stretch of words, so it needs a sample set that createSamples of the same subscription made.
 * Failures are thrown as Error.
 */
#include "platform/countertap/Subscription.h"

#include <fmt/format.h>

#include "platform/countertap/Legend.h"
#include "platform/drvbus/Registry.h"

namespace platform::countertap {
namespace {

drvbus::Connection connectTo(const DriverIdentity& driver) {
  for (const auto& service : drvbus::Registry::current().matchingServices({})) {
    // The identity includes the entry, so a driver restarted since the channels were read does not
    // match, even under the same name.
    if (identityOf(service) != driver) continue;
    drvbus::Connection connection;
    if (const auto status = service.open(drvbus::statistics::connectionType, connection)) {
      throw Error{fmt::format("{} refused the subscription: {:#x}", driver.name, static_cast<std::uint32_t>(status))};
    }
    return connection;
  }
  throw Error{fmt::format("{} with entry {:#x} is not in the registry", driver.name, driver.entryID)};
}

}  // namespace

Subscription::Subscription(const std::vector<Channel>& channels) {
  for (const auto& channel : channels) {
    if (std::ranges::find(sources_, channel.driver, &Source::driver) != sources_.end()) continue;
    sources_.push_back({.driver = channel.driver, .connection = connectTo(channel.driver)});
  }
  for (auto& source : sources_) {
    for (const auto& channel : channels) {
      if (channel.driver != source.driver) continue;
      source.channelIDs.push_back(channel.id);
      source.wordCount += channel.wordCount();
      // Channels A1, B1, A2 of drivers A and B are kept as A1, A2, B1, so each driver's words are
      // adjacent.
      channels_.push_back(channel);
    }
  }
}

SampleSet Subscription::createSamples() const {
  SampleSet samples{channels_};
  updateSamples(samples);
  return samples;
}

void Subscription::updateSamples(SampleSet& samples) const {
  auto words = samples.words();
  for (const auto& [driver, connection, channelIDs, wordCount] : sources_) {
    const ByteView input{reinterpret_cast<const std::uint8_t*>(channelIDs.data()), std::span{channelIDs}.size_bytes()};
    const MutableBytes output{reinterpret_cast<std::uint8_t*>(words.data()), words.first(wordCount).size_bytes()};
    const auto [status, size] = connection.call(drvbus::statistics::sampleSelector, input, output);
    if (status != 0) {
      // The words of drivers that were called earlier in this loop are already refreshed when this
      // is thrown.
      throw Error{fmt::format("{} gave no sample: {:#x}", driver.name, static_cast<std::uint32_t>(status))};
    }
    // A shorter sample would leave old values in the remaining words, so the size must match
    // exactly.
    if (size != output.size()) {
      throw Error{fmt::format("{} gave a sample of {} bytes, not {}", driver.name, size, output.size())};
    }
    words = words.subspan(wordCount);
  }
}

}  // namespace platform::countertap
