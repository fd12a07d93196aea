#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// The driver has one entry of "NWAPS_acCompletions" for each access category (AC).
inline constexpr std::size_t accessCategoryCount = 4;

/// One record as two counter samples of a study hold it. The messages must outlive the pair.
///
///     SamplePair{first, second}.sub("DPSCS_peerStats").sub("NWAPS_completions").growth("NWATC_noack")
struct SamplePair {
  const Message& before;
  const Message& after;

  SamplePair sub(MessageKey key) const { return {before.sub(key), after.sub(key)}; }
  /// A counter that has gone back wraps, as the driver's 32-bit counters do.
  std::uint32_t growth(NumberKey counter) const { return after.u32(counter) - before.u32(counter); }

  /// Pairs the elements of a list by position, as far as both have them.
  std::vector<SamplePair> list(MessagesKey key) const {
    const auto earlier = before.list(key), later = after.list(key);
    std::vector<SamplePair> pairs;
    for (std::size_t index = 0; index < std::min(earlier.size(), later.size()); ++index) {
      pairs.push_back({earlier[index], later[index]});
    }
    return pairs;
  }

  /// The first bin of a histogram, from `first` on, in which the link has spent time between the samples.
  std::optional<std::size_t> firstChangedBin(MessagesKey histogram, std::size_t first = 0) const {
    const auto bins = list(histogram);
    for (auto bin = first; bin < bins.size(); ++bin) {
      if (bins[bin].residentTime() != 0) return bin;
    }
    return std::nullopt;
  }

  /// For a bin of a histogram: the time that the link has spent in it between the samples.
  std::uint64_t residentTime() const { return after.u64("NWASB_residentTime") - before.u64("NWASB_residentTime"); }
};

}  // namespace radiostatd
