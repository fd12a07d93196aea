#pragma once

#include "PeerFabric/Base.h"

namespace peerlink::FennelActionFrame {

/// What a unicast master indication (UMI) starts, stops or asks for. The values are codes, not flags, although some are
/// sums of others.
enum class UnicastMasterIndicationOptions : std::uint32_t {
  legacyVidcastStart = 0x2,
  legacyVidcastStop = 0x80000,
  realtimeVidcastStart = 0x4000000,
  realtimeVidcastStop = 0x8000000,
  recoverVidcastStart = 0x10000,
  channelSequenceUpdate = 0x4,
  channelSequenceChangeRequested = 0x8,
  channelSequenceChangeAcknowledged = 0x10,
  retryDFSVidcast = 0x20,
  dfsVidcastAllowed = 0x40,
  vidcastOnDFSDenied = 0x80,
  chainSwitch = 0x100,
  multiPeerSteeringCommand = 0x2000,
  multiPeerSteeringFailure = 0x100000,
  realtimeStartRequest = 0x4000,
  realtimeStopRequest = 0x8000,
  highThroughputStart = 0x20000,
  highThroughputStop = 0x40000,
  rangingStartRequest = 0x200000,
  rangingStart = 0x400000,
  rangingStop = 0x800000,
  deskspanStart = 0x1000000,
  deskspanStop = 0x2000000,
  legacyTandemStart = 0x200,
  legacyTandemStop = 0x1000,
  tandemStart = 0x10000000,
  tandemStop = 0x20000000,
  unusedTandemRequestBackground = 0x400,
  unusedTandemRequestForeground = 0x800,
  fastDiscovery = 0x3000000,
  recovery = 0x5000000,
  disconnectedInfrastructureForRetroMode = 0x6000000,
  mpRemoteCameraStart = 0x40000000,
  mpRemoteCameraStop = 0x80000000,
};
BOOST_DESCRIBE_ENUM(UnicastMasterIndicationOptions, legacyVidcastStart, legacyVidcastStop, realtimeVidcastStart,
                    realtimeVidcastStop, recoverVidcastStart, channelSequenceUpdate, channelSequenceChangeRequested,
                    channelSequenceChangeAcknowledged, retryDFSVidcast, dfsVidcastAllowed, vidcastOnDFSDenied,
                    chainSwitch, multiPeerSteeringCommand, multiPeerSteeringFailure, realtimeStartRequest,
                    realtimeStopRequest, highThroughputStart, highThroughputStop, rangingStartRequest, rangingStart,
                    rangingStop, deskspanStart, deskspanStop, legacyTandemStart, legacyTandemStop, tandemStart,
                    tandemStop, unusedTandemRequestBackground, unusedTandemRequestForeground, fastDiscovery, recovery,
                    disconnectedInfrastructureForRetroMode, mpRemoteCameraStart, mpRemoteCameraStop)

}  // namespace peerlink::FennelActionFrame
