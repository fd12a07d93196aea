#pragma once

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Driver/DriverEvent.h"

namespace peerlink {

/// A running publish, subscribe or end of a datapath, as the engine sees it. Its table entry and its clients'
/// connections own it. When it ends by itself it tells the engine, which lets go of it in that very call.
class NANServiceInstance {
 public:
  virtual ~NANServiceInstance() = default;

  virtual void start() = 0;  ///< Throws `WiFiError`.
  /// Asks for the end, which may come later.
  virtual void stop() = 0;
  /// The engine has dropped it already: it ends at once, at the driver and for its client.
  virtual void release(hopkit::WiFiAwareTerminationReason reason) = 0;

  /// An event that the engine has matched to this instance, or the completion of a watchdog reset.
  virtual void handle(const DriverEvent& event) = 0;

  /// Whether it shares internet over the data interface.
  virtual bool needsDataLink() const { return false; }
  virtual std::string description() const = 0;
};

/// The initiator or the responder of a datapath.
class NANDatapathInstance : public NANServiceInstance {
 public:
  virtual NANPeerServiceIdentifier identifier() const = 0;
  virtual WiFiAddress peerManagementAddress() const = 0;
  virtual NANDatapath::ServiceType serviceType() const = 0;
  /// While it is set up or torn down.
  virtual bool isNegotiating() const = 0;
  virtual bool isEstablished() const = 0;
  /// The internet sharing that it was set up for cannot be had.
  virtual void unsatisfiablePolicy(std::string_view reason) = 0;
};

}  // namespace peerlink
