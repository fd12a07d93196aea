#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The four access categories of IEEE 802.11.
enum class TrafficClass { background, bestEffort, voice, video };

inline constexpr Case<TrafficClass> trafficClassCases[] = {
    {TrafficClass::background, "Background"},
    {TrafficClass::bestEffort, "Best Effort"},
    {TrafficClass::voice, "Voice"},
    {TrafficClass::video, "Video"},
};
constexpr auto& cases(TrafficClass) { return trafficClassCases; }

constexpr std::string_view rawText(TrafficClass category) {
  constexpr std::string_view codes[] = {"BK", "BE", "VO", "VI"};
  return codes[rawValue(category)];
}

/// Accepts the two capital letters that `rawText` gives.
constexpr std::optional<TrafficClass> parseTrafficClass(std::string_view code) {
  for (const auto& known : trafficClassCases) {
    if (rawText(known.value) == code) return known.value;
  }
  return std::nullopt;
}

}  // namespace peerlink
