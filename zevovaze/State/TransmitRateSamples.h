#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

namespace zevovaze {

/// The last three transmit rates in Mbit/s. Their average keeps one slow frame from taking a signal bar away.
class TransmitRateSamples {
 public:
  void add(double rate) {
    constexpr double highestRate = 1e6;
    samples_ = {rate > 0 ? static_cast<std::int32_t>(std::min(rate, highestRate)) : 0, samples_[0], samples_[1]};
  }

  /// Returns 0 until there are two samples.
  std::int32_t average() const {
    const auto count = std::ranges::count_if(samples_, [](auto sample) { return sample > 0; });
    if (count == 3) return (samples_[0] + samples_[1] + samples_[2]) / 3;
    return count == 2 ? std::max(samples_[0], samples_[1]) : 0;
  }

 private:
  std::array<std::int32_t, 3> samples_{};  ///< The newest comes first.
};

}  // namespace zevovaze
