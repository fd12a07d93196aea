/*
 * Lays out the words of all channels in one buffer and derives times and shares from them. The
 * constructor gives the buffer its full size first and then gives each channel a view of its own
 * stretch. The buffer must not be resized afterwards, since the views point into it.
 */
#include "platform/countertap/SampleSet.h"

#include <cmath>
#include <limits>

namespace platform::countertap {
namespace {

// A unit holds its quantity in the top 8 bits and a decimal exponent in the 8 bits from bit 32.
constexpr unsigned quantityShift = 56, exponentShift = 32;

unsigned quantityOf(Unit unit) { return static_cast<std::uint64_t>(unit) >> quantityShift; }
int exponentOf(Unit unit) { return static_cast<std::uint8_t>(static_cast<std::uint64_t>(unit) >> exponentShift); }

}  // namespace

std::uint64_t SampledChannel::residencyInMilliseconds(std::size_t state) const {
  const auto residency = words[2 * state];
  // Microseconds give -3 here, so 1'999 of them are divided by 1'000 and cut to 1.
  const auto exponent = exponentOf(unit) - exponentOf(Unit::milliseconds);
  if (quantityOf(unit) != quantityOf(Unit::milliseconds) || exponent == 0) return residency;

  // Dividing keeps 3000 microseconds at 3, where multiplying by an inexact 0.001 could give 2.999.
  const auto factor = std::pow(10.0, std::abs(exponent));
  const auto scaled = exponent < 0 ? static_cast<double>(residency) / factor : static_cast<double>(residency) * factor;
  constexpr auto largest = std::numeric_limits<std::uint64_t>::max();
  // As a double, the largest value rounds up to 2^64. Anything below that fits, and converting
  // anything else would be undefined.
  return scaled < static_cast<double>(largest) ? static_cast<std::uint64_t>(scaled) : largest;
}

double SampledChannel::dutyCycle(std::size_t state) const {
  double total = 0;
  for (std::size_t each = 0; each < states.size(); ++each) total += static_cast<double>(words[2 * each]);
  // When no state has any residency the share is 0, which avoids dividing by zero.
  return total > 0 ? static_cast<double>(words[2 * state]) / total : 0;
}

SampleSet::SampleSet(const std::vector<Channel>& channels) {
  std::size_t wordCount = 0;
  for (const auto& channel : channels) wordCount += channel.wordCount();
  words_.resize(wordCount);

  channels_.reserve(channels.size());
  for (std::size_t offset = 0; const auto& channel : channels) {
    channels_.push_back({channel, words().subspan(offset, channel.wordCount())});
    offset += channel.wordCount();
  }
}

}  // namespace platform::countertap
