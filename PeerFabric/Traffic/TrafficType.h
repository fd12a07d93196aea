#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// What one sample of the infrastructure connection's traffic looks like.
enum class TrafficType { none, realTime, streaming, bulkData };

inline constexpr Case<TrafficType> trafficTypeCases[] = {
    {TrafficType::none, "None"},
    {TrafficType::realTime, "Real time"},
    {TrafficType::streaming, "Streaming"},
    {TrafficType::bulkData, "Bulk data"},
};
constexpr auto& cases(TrafficType) { return trafficTypeCases; }

/// The state of the traffic monitor. The first quiet sample after traffic leads to `transition`, the second to `idle`.
enum class TrafficState { idle, realTime, streaming, bulkData, transition };

inline constexpr Case<TrafficState> trafficStateCases[] = {
    {TrafficState::idle, "Idle"},
    {TrafficState::realTime, "Real time"},
    {TrafficState::streaming, "Streaming"},
    {TrafficState::bulkData, "Bulk data"},
    {TrafficState::transition, "Transition wait"},
};
constexpr auto& cases(TrafficState) { return trafficStateCases; }

/// What a sample must exceed to count as traffic of a type.
namespace trafficThreshold {
inline constexpr std::uint64_t minimumPacketDelta = 5;      ///< Video packets sent, or voice less control packets.
inline constexpr std::uint64_t streamingPacketSize = 1400;  ///< The mean of the packets received, in bytes.
inline constexpr double linkRateFraction = 0.7;             ///< How much of the data rate counts as capacity.
inline constexpr double bulkUtilisation5GHz = 0.8;          ///< The share of that capacity in use.
inline constexpr double bulkUtilisationOther = 0.5;
}  // namespace trafficThreshold

}  // namespace peerlink
