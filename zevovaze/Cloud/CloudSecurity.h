#pragma once

#include "frameworks/wavekit/RdNetwork.h"
#include "platform/value/Value.h"

/// A cloud record states a network's security as the information elements (IEs) that its access point would send.
namespace zevovaze {

/// An open network, and one with opportunistic wireless encryption, get no elements.
void writeSecurity(wavekit::Security security, platform::Dictionary& record);
wavekit::Security readSecurity(const platform::Dictionary& record);
bool isEAPRecord(const platform::Dictionary& record);

}  // namespace zevovaze
