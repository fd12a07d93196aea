#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Recovery/QuickRecovery.h"

/// The single tests that studies have the diagnostics framework run. Those that wait for an answer block for up to 6 s.
namespace radiostatd {

/// Gives the address of the server that tells whether a network is captive, if a DNS server answers.
std::optional<std::string> resolveMorvaneCaptiveServer();

/// Has the user's other devices measure their links. That is done only on internal installs and under the Deepwatch
/// diagnostic profile, and within a budget, for whose charge `persist` is called. The results stay with the framework.
void triggerPeerDiagnosticsStudy(PeerDiagnosticsType type, DPSQuickRecoveryRecommendationEngine& budgets,
                                 const std::function<void()>& persist);

/// Starts the search for the user's other devices, and returns at once.
void triggerPeerDiscovery();
/// Asks what the search has found, and counts it.
void gatherDiscoveredPeerInfo(Message& discoveredPeers);
/// Writes the framework's "PeerDevicesInfo" into a "RSTTELEMRSPDI", unless the figures are older than a study.
void countDiscoveredPeers(const Value& info, Message& discoveredPeers);

}  // namespace radiostatd
