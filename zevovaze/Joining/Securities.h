#pragma once

#include "frameworks/wavekit/RdNetwork.h"

namespace zevovaze {

inline bool supportsAny(const wavekit::RdNetwork& network, std::initializer_list<wavekit::Security> securities) {
  return std::ranges::any_of(securities, [&](auto security) { return network.supportsSecurity(security); });
}

/// Tells whether the network uses a pre-shared key (PSK) or its successor in WPA3.
inline bool hasPassphrase(const wavekit::RdNetwork& network) {
  using enum wavekit::Security;
  return supportsAny(network, {wpaPersonal, wpa2Personal, wpa3Personal, wpa3Transition});
}

inline bool needsPassword(const wavekit::RdNetwork& network) {
  return hasPassphrase(network) || network.supportsSecurity(wavekit::Security::wep);
}

inline bool needsAccount(const wavekit::RdNetwork& network) {
  using enum wavekit::Security;
  return supportsAny(network, {wpaEnterprise, wpa2Enterprise, wpa3Enterprise});
}

}  // namespace zevovaze
