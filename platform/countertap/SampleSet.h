#pragma once

#include <span>

#include "platform/countertap/Channel.h"

namespace platform::countertap {

/// A channel of a sample set with its latest values. An index counts the channel's `states` or `buckets`.
struct SampledChannel : Channel {
  std::span<const std::uint64_t> words;

  /// 0 for a channel that is not simple.
  std::int64_t simpleValue() const { return format == Format::simple ? static_cast<std::int64_t>(words[0]) : 0; }
  /// Cut toward zero. A residency whose unit is no time is taken as it stands.
  std::uint64_t residencyInMilliseconds(std::size_t state) const;
  std::uint64_t transitions(std::size_t state) const { return words[2 * state + 1]; }
  /// The state's share of the residencies of all states, from 0 to 1.
  double dutyCycle(std::size_t state) const;
  std::uint64_t hits(std::size_t bucket) const { return words[bucket]; }
};

/// The values of a list of channels at one moment. It is refreshed in place, and its channels keep their addresses for
/// as long as it lives, also when it is moved.
class SampleSet {
 public:
  /// All values start at zero.
  explicit SampleSet(const std::vector<Channel>& channels);
  SampleSet(SampleSet&&) = default;
  SampleSet& operator=(SampleSet&&) = default;

  std::span<const SampledChannel> channels() const { return channels_; }
  /// The words of all channels, in their order.
  std::span<std::uint64_t> words() { return words_; }

 private:
  std::vector<SampledChannel> channels_;
  std::vector<std::uint64_t> words_;
};

}  // namespace platform::countertap
