#pragma once

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/PeerlinkError.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"
#include "platform/msgport/Reply.h"
#include "platform/value/ErrorObject.h"

/// A responder takes a connection over after `createMsgportResponder`. The daemon releases everything that a client
/// holds through a responder when that connection ends.
namespace hopkit {

using platform::msgport::Reply;

/// The domain of an error object whose code is the status with which the driver has refused a request.
inline constexpr std::string_view posixErrorDomain = "morvanesys.posix";

/// `PeerlinkMsgportResponderType::transaction`
struct PeerlinkSPITransactionResponderMsgport {
  static constexpr std::string_view protocolName = "PeerlinkSPITransactionResponderMsgport";
  virtual ~PeerlinkSPITransactionResponderMsgport() = default;

  virtual void beginTransaction(PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) = 0;
  virtual void endTransaction(PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(PeerlinkSPITransactionResponderMsgport, (), (beginTransaction, endTransaction))

/// `PeerlinkMsgportResponderType::trafficPolicy`
struct FennelServiceDiscoveryManagerMsgport {
  static constexpr std::string_view protocolName = "FennelServiceDiscoveryManagerMsgport";
  using Outcome = std::optional<platform::ErrorObject>;  ///< It is none on success.
  virtual ~FennelServiceDiscoveryManagerMsgport() = default;

  /// A reservation names no peer.
  virtual void reserveTrafficRegistrations(FennelTrafficRegistrationConfiguration configuration, bool isEnabled,
                                           Reply<Outcome> reply) = 0;
  virtual void trafficRegistration(FennelTrafficRegistrationConfiguration configuration, bool isEnabled,
                                   Reply<Outcome> reply) = 0;
  virtual void setFennelSuspendedState(bool isSuspended, Reply<Outcome> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(FennelServiceDiscoveryManagerMsgport, (),
                      (reserveTrafficRegistrations, trafficRegistration, setFennelSuspendedState))

/// The daemon's call to the client of a traffic-policy responder.
struct FennelServiceDiscoveryManagerMsgportDelegate {
  static constexpr std::string_view protocolName = "FennelServiceDiscoveryManagerMsgportDelegate";
  virtual ~FennelServiceDiscoveryManagerMsgportDelegate() = default;

  /// The registration has ended on the daemon's side, and the client no longer holds it.
  virtual void invalidatedActiveTrafficRegistration(const FennelTrafficRegistrationConfiguration& configuration) = 0;
};
BOOST_DESCRIBE_STRUCT(FennelServiceDiscoveryManagerMsgportDelegate, (), (invalidatedActiveTrafficRegistration))

}  // namespace hopkit
