#pragma once

#include "PeerFabric/Driver/InfraEvents.h"
#include "peerlinkdCore/NANInfra/InfraTrafficMonitor.h"
#include "peerlinkdCore/NANInfra/InfraWindow.h"

namespace peerlink {

/// Follows the infrastructure link, with which NAN shares the radio. It requests radio time for the link's scans,
/// associations and traffic, and keeps the NAN attribute that names the link's channel. It ignores all events while NAN
/// is off, and belongs to the NAN queue.
class NANInfraManager {
 public:
  NANInfraManager(NANLink& nan, std::function<bool()> hasEstablishedDatapath);

  void handleEvent(const InfraEvent& event);
  void handleNotifyChannelChange();
  void nanStateChanged() { trafficMonitor_.updateTimer(); }

 private:
  void handle(const InfraScanStartEvent& event);
  void handle(const InfraScanCompleteEvent& event);
  void handle(const InfraAssociationStartEvent& event);
  void handle(const InfraAuthenticationStatusEvent& event) { handleJoinStep("authentication", event.outcome); }
  void handle(const InfraAssociationStatusEvent& event) { handleJoinStep("association", event.outcome); }
  void handle(const InfraAssociationJoinStatus& event);
  void handle(const InfraAssociationReadyEvent& event);
  void handle(const InfraUpdatedChannelEvent& event);

  void handleJoinStep(std::string_view step, const IEEE80211StatusAndReason& outcome);
  void resetInfraAssociation();
  bool hasInfraConnection() const;
  void setUpLink(const ChannelInformation& channel, std::uint8_t operatingClass);
  void tearDownLink();

  NANLink& nan_;
  RadioResourceManager& resources_;
  InfraWindow scanWindow_{resources_, RadioSchedulePriority::scan, "scan"};
  InfraWindow associationWindow_{resources_, RadioSchedulePriority::infraAssociation, "infra"};
  Channel associationStartChannel_;
  InfraTrafficMonitor trafficMonitor_;
};

}  // namespace peerlink
