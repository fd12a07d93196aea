#pragma once

#include "PeerFabric/Base.h"

/// The kinds of a NAN datapath, shared by configurations and attributes.
namespace peerlink::NANDatapath {

BOOST_DEFINE_ENUM_CLASS(DatapathType, unicast, multicast)

/// The class of a datapath's traffic, in rising order: a datapath serves requests of its own class and those below.
BOOST_DEFINE_ENUM_CLASS(ServiceType, adaptive, realtime, lowLatency)

/// Clients number the service types in the same order; a number that names none means `adaptive`.
constexpr ServiceType serviceTypeFromClient(std::int64_t number) {
  return fromRaw<ServiceType>(number).value_or(ServiceType::adaptive);
}

/// A datapath between two devices (NDP) or a multicast service group (NMSG).
BOOST_DEFINE_ENUM_CLASS(ParametersType, ndp, nmsg)

BOOST_DEFINE_ENUM_CLASS(ParametersMulticastType, oneToMany, manyToMany)

/// The answer in one step of the handshake, with its code on the air.
enum class Status : std::uint8_t { continued = 0, accepted = 1, rejected = 2 };
BOOST_DESCRIBE_ENUM(Status, continued, accepted, rejected)

}  // namespace peerlink::NANDatapath
