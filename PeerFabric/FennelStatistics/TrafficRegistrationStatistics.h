#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"
#include "frameworks/hopkit/FennelTrafficRegistrationService.h"
#include "platform/value/Value.h"

namespace peerlink::FennelStatistics {

// The names of the members are the keys of the analytics payloads.

/// A registration was refused because it conflicts with a service that is active.
struct ServiceRejection {
  hopkit::FennelTrafficRegistrationService activeService;
  hopkit::FennelTrafficRegistrationService rejectedService;

  platform::Dictionary analyticsPayload() const;

  bool operator==(const ServiceRejection&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceRejection, (), (activeService, rejectedService))

struct TrafficRegistrationStart {
  hopkit::FennelTrafficRegistrationService service;
  ChannelInformation myInfra;
  ChannelInformation peerInfra;
  bool mySDB = false;  ///< Simultaneous dual band.
  bool peerSDB = false;
  std::optional<bool> infraDisconnected;
  std::optional<bool> sameSSID;

  platform::Dictionary analyticsPayload() const;

  bool operator==(const TrafficRegistrationStart&) const = default;
};
BOOST_DESCRIBE_STRUCT(TrafficRegistrationStart, (),
                      (service, myInfra, peerInfra, mySDB, peerSDB, infraDisconnected, sameSSID))

struct TrafficRegistrationStop {
  hopkit::FennelTrafficRegistrationService service;
  bool isInitiator = false;
  TimeInterval duration;

  platform::Dictionary analyticsPayload() const;

  bool operator==(const TrafficRegistrationStop&) const = default;
};
BOOST_DESCRIBE_STRUCT(TrafficRegistrationStop, (), (service, isInitiator, duration))

/// The driver found that the link has failed for a service.
struct Failure {
  /// The raw values are the driver's.
  enum class Reason : std::uint32_t { stuckInRetro, stuckInScan, continuousTxFailures };
  BOOST_DESCRIBE_NESTED_ENUM(Reason, stuckInRetro, stuckInScan, continuousTxFailures)

  hopkit::FennelTrafficRegistrationService service;
  Reason reason{};

  platform::Dictionary analyticsPayload() const;

  bool operator==(const Failure&) const = default;
};
BOOST_DESCRIBE_STRUCT(Failure, (), (service, reason))

}  // namespace peerlink::FennelStatistics
