#pragma once

#include "PeerFabric/Bytes/BitSet.h"

namespace peerlink {

/// The optional features of an interface's driver, as the daemon's logic asks for them. Each back end derives them
/// from its own report, whose bits are numbered differently.
enum class WiFiDriverCapability : std::uint8_t {
  flag01 = 0x01,  ///< NAN.
  flag02 = 0x02,  ///< Fennel.
  flag04 = 0x04,  ///< NAN data transfer, with availability on two bands at once.
  flag08 = 0x08,  ///< Dual band.
  flag10 = 0x10,  ///< Fennel solo mode.
  flag20 = 0x20,
  flag40 = 0x40,  ///< Lets the locale manager run. No back end reports it.
  flag80 = 0x80,  ///< Bears on whether Fennel traffic needs the infrastructure network dropped.
};

using WiFiDriverCapabilities = BitSet<WiFiDriverCapability>;

}  // namespace peerlink
