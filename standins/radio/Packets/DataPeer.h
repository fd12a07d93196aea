#pragma once

#include "platform/base/MACAddress.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

/// An interface of another radio with which one of this radio's interfaces exchanges packets.
struct DataPeer {
  Role interface{};  ///< This radio's interface.
  MACAddress address{};
  Role peerInterface{};  ///< A companion shares the address of its parent, so the address alone names no interface.

  bool operator==(const DataPeer&) const = default;
};

}  // namespace standins::radio
