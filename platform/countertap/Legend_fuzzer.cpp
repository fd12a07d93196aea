/*
 * Runs arbitrary bytes through the property list parser and channelsOfLegend, then stores and
 * restores each channel and reads its values from a sample set. Input that is no list is skipped,
 * and a broken rule aborts so that the fuzzer reports it.
 */
#include "platform/countertap/Legend.h"

#include <cstdlib>

#include "platform/countertap/SampleSet.h"
#include "platform/value/PropertyList.h"

using namespace platform;
using namespace platform::countertap;

/// Every channel that a legend yields must survive being stored, and all of its values must be readable.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const auto items = parsePropertyList(asText({data, size}));
  if (!items || !items->get<Array>()) return 0;

  const auto channels = channelsOfLegend(*items->get<Array>(), {.entryID = 1, .name = "WLAN"});
  SampleSet samples{channels};
  // The complement of a small size is close to the largest 64-bit number, so conversions reach
  // their limits and no count reads as zero.
  std::ranges::fill(samples.words(), ~std::uint64_t{size});
  for (const auto& channel : samples.channels()) {
    if (channelFromDictionary(toDictionary(channel)) != static_cast<const Channel&>(channel)) std::abort();
    for (std::size_t state = 0; state < channel.states.size(); ++state) {
      channel.residencyInMilliseconds(state);
      // The negated comparison also catches a NaN, for which every ordinary comparison is false.
      if (channel.transitions(state) == 0 || !(channel.dutyCycle(state) <= 1)) std::abort();
    }
    for (std::size_t bucket = 0; bucket < channel.buckets.size(); ++bucket) {
      if (channel.hits(bucket) == 0) std::abort();
    }
  }
  return 0;
}
