#pragma once

#include "PeerFabric/Base.h"

/// The modes of a publish, our own or a peer's.
namespace peerlink::NANPublish {

BOOST_DEFINE_FIXED_ENUM_CLASS(PublishType, std::uint8_t, unsolicited, solicited, unsolicitedAndSolicited)

BOOST_DEFINE_FIXED_ENUM_CLASS(SolicitedTransmissionType, std::uint8_t, unicast, multicast)

/// What the driver reports about a running publish.
BOOST_DEFINE_FIXED_ENUM_CLASS(EventCondition, std::uint8_t, none, solicitedTx)

/// The frames of further service discovery (FSD), which carry what a subscriber still has to learn after it has found
/// the service: follow-ups, or the generic advertisement service (GAS).
BOOST_DEFINE_FIXED_ENUM_CLASS(FurtherServiceDiscoveryFunction, std::uint8_t, followUp, gas)

}  // namespace peerlink::NANPublish
