/*
 * Each of these events becomes its analytics payload by passing the whole struct to payloadOf, so
 * a change of keys is made in the struct and its description, not here.
 */
#include "PeerFabric/FennelStatistics/TrafficRegistrationStatistics.h"

#include "PeerFabric/FennelStatistics/AnalyticsPayload.h"

namespace peerlink::FennelStatistics {

platform::Dictionary ServiceRejection::analyticsPayload() const { return payloadOf(*this); }
platform::Dictionary TrafficRegistrationStart::analyticsPayload() const { return payloadOf(*this); }
platform::Dictionary TrafficRegistrationStop::analyticsPayload() const { return payloadOf(*this); }
platform::Dictionary Failure::analyticsPayload() const { return payloadOf(*this); }

}  // namespace peerlink::FennelStatistics
