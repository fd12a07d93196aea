#pragma once

#include "PeerFabric/Base.h"

/// The modes of a publish, our own or a peer's.
namespace peerlink::NANPublish {

enum class PublishType : std::uint8_t { unsolicited, solicited, unsolicitedAndSolicited };
BOOST_DESCRIBE_ENUM(PublishType, unsolicited, solicited, unsolicitedAndSolicited)

enum class SolicitedTransmissionType : std::uint8_t { unicast, multicast };
BOOST_DESCRIBE_ENUM(SolicitedTransmissionType, unicast, multicast)

/// What the driver reports about a running publish.
enum class EventCondition : std::uint8_t { none, solicitedTx };
BOOST_DESCRIBE_ENUM(EventCondition, none, solicitedTx)

/// The frames of further service discovery (FSD), which carry what a subscriber still has to learn after it has found
/// the service: follow-ups, or the generic advertisement service (GAS).
enum class FurtherServiceDiscoveryFunction : std::uint8_t { followUp, gas };
BOOST_DESCRIBE_ENUM(FurtherServiceDiscoveryFunction, followUp, gas)

}  // namespace peerlink::NANPublish
