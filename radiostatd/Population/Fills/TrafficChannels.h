#pragma once

#include "radiostatd/Population/Fills/Fill.h"

/// The sets of traffic counters that interfaces and peers share.
namespace radiostatd::trafficChannels {

using enum TrafficCategory;

inline constexpr TrafficChannel bytes[] = {
    {rx, "Rx Bytes"},      {txBE, "BE Tx Bytes"}, {txBK, "BK Tx Bytes"},
    {txVI, "VI Tx Bytes"}, {txVO, "VO Tx Bytes"}, {tx, "Tx Bytes"},
};
inline constexpr TrafficChannel packets[] = {
    {rx, "Rx Packets"},      {txBE, "BE Tx Packets"}, {txBK, "BK Tx Packets"},
    {txVI, "VI Tx Packets"}, {txVO, "VO Tx Packets"}, {tx, "Tx Packets"},
};

// The chip counts the data frames (MPDUs) of an interface by how they were sent.
inline constexpr TrafficChannel rxChipBytes[] = {
    {rxSU, "SU MPDU Bytes"}, {rxOFDMA, "OFDMA MPDU Bytes"}, {rxMUMIMO, "MU MIMO MPDU Bytes"}};
inline constexpr TrafficChannel txChipBytes[] = {{txSU, "SU MPDU Bytes"}, {txOFDMA, "OFDMA MPDU Bytes"}};
inline constexpr TrafficChannel rxChipFrames[] = {
    {rxSU, "SU MPDU Data"}, {rxOFDMA, "OFDMA MPDU Data"}, {rxMUMIMO, "MU MIMO MPDU Data"}};
inline constexpr TrafficChannel txChipFrames[] = {{txSU, "SU MPDU Data"}, {txOFDMA, "OFDMA MPDU Data"}};

/// A peer's received frames have OFDMA and MU-MIMO the other way round, and consumers of the metric rely on it.
inline constexpr TrafficChannel rxChipFramesOfPeer[] = {
    {rxSU, "SU MPDU Data"}, {rxOFDMA, "MU MIMO MPDU Data"}, {rxMUMIMO, "OFDMA MPDU Data"}};

}  // namespace radiostatd::trafficChannels
