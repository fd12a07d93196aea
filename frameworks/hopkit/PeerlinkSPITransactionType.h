#pragma once

#include <cstdint>
#include <string>

#include "platform/base/Enumeration.h"

namespace hopkit {

/// An activity that a client holds for as long as it needs the links to behave in some way.
enum class PeerlinkSPITransactionType : std::int64_t {
  wingmate = 0,
  tarnLowLatency = 1,
  tarnForeground = 2,
  tarnBackground = 3,
  fastFennelDiscovery = 4,
  vidcastSinkMode = 5,
  dashcastActive = 6,
  assistedDiscovery = 7,
  meetwire = 8,
  vidcastSoloMode = 9,
  activeCallview = 10,
  activeWiFiCall = 11,
  tarnUltraLowLatency = 12,
  remoteCameraVideoActive = 13,
  remoteCameraAudioActive = 14,
  fennelMACAddressInUse = 15,
  infraRelayMACAddressInUse = 16,
};

inline constexpr platform::Case<PeerlinkSPITransactionType> peerlinkSPITransactionTypeCases[] = {
    {PeerlinkSPITransactionType::wingmate, "Wingmate"},
    {PeerlinkSPITransactionType::tarnLowLatency, "Tarn Low Latency"},
    {PeerlinkSPITransactionType::tarnForeground, "Tarn Foreground"},
    {PeerlinkSPITransactionType::tarnBackground, "Tarn Background"},
    {PeerlinkSPITransactionType::fastFennelDiscovery, "Fast Fennel Discovery"},
    {PeerlinkSPITransactionType::vidcastSinkMode, "Vidcast Sink Mode"},
    {PeerlinkSPITransactionType::dashcastActive, "Dashcast Active"},
    {PeerlinkSPITransactionType::assistedDiscovery, "Assisted Discovery"},
    {PeerlinkSPITransactionType::meetwire, "Meetwire"},
    {PeerlinkSPITransactionType::vidcastSoloMode, "Vidcast Solo Mode"},
    {PeerlinkSPITransactionType::activeCallview, "Active Callview"},
    {PeerlinkSPITransactionType::activeWiFiCall, "Active WiFi Call"},
    {PeerlinkSPITransactionType::tarnUltraLowLatency, "Tarn Ultra Low Latency"},
    {PeerlinkSPITransactionType::remoteCameraVideoActive, "Remote Camera Video Active"},
    {PeerlinkSPITransactionType::remoteCameraAudioActive, "Remote Camera Audio Active"},
    {PeerlinkSPITransactionType::fennelMACAddressInUse, "Fennel MAC Address In Use"},
    {PeerlinkSPITransactionType::infraRelayMACAddressInUse, "Infra Relay MAC Address In Use"},
};
constexpr auto& cases(PeerlinkSPITransactionType) { return peerlinkSPITransactionTypeCases; }

/// Returns the text of the case, or for example "Unknown(17)".
inline std::string description(PeerlinkSPITransactionType type) {
  return std::string{platform::caseText(type, "Unknown(" + std::to_string(platform::rawValue(type)) + ")")};
}

}  // namespace hopkit
