#pragma once

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "PeerFabric/Driver/NANEvents.h"
#include "peerlinkdCore/NANService/NANServiceInstance.h"

namespace peerlink {

/// The events that concern one NAN datapath (NDP), which they name by its ID and the initiator's data address.
using NANDatapathEvent = std::variant<NANDataManagementFrameTransferCompleteEvent, NANDataRequestReceivedEvent,
                                      NANDataResponseReceivedEvent, NANDataConfirmReceivedEvent,
                                      NANDataEstablishedEvent, NANDataTerminationEvent, NANDataHostAssistRequest>;

/// The initiator or the responder of a datapath.
class NANDatapathInstance : public NANServiceInstance {
 public:
  virtual NANPeerServiceIdentifier identifier() const = 0;
  virtual WiFiAddress peerManagementAddress() const = 0;
  virtual NANDatapath::ServiceType serviceType() const = 0;
  /// A datapath negotiates while it is set up or torn down.
  virtual bool isNegotiating() const = 0;
  virtual bool isEstablished() const = 0;

  virtual void handle(const NANDatapathEvent& event) = 0;
  virtual void preferredChannelsDidChange() {}
  /// The internet sharing for which the datapath was set up cannot be had.
  virtual void unsatisfiablePolicy(std::string_view reason) = 0;
};

}  // namespace peerlink
