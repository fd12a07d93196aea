#pragma once

#include "frameworks/wavekit/RdNetworkProfile.h"
#include "platform/value/Value.h"

namespace zevovaze {

/// Returns the record that stands for a known network in the cloud, or none if its name is not text.
std::optional<platform::Dictionary> cloudRecordOf(const wavekit::RdNetworkProfile& profile);

/// Returns the profile that a record describes, or none if the record names no network. If the network is among
/// `knownProfiles`, the result is that profile brought up to date, and its security is never a weaker one. That of a
/// new network is never weaker than `former`. A value of the wrong kind counts as absent.
std::optional<wavekit::RdNetworkProfile> profileOf(const platform::Dictionary& record,
                                                   std::span<const wavekit::RdNetworkProfile> knownProfiles = {},
                                                   wavekit::Security former = wavekit::Security::none);

}  // namespace zevovaze
