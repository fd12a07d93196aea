#pragma once

#include "frameworks/wavepanes/DialogWindow.h"
#include "platform/settings/UserDefaults.h"
#include "zevovaze/Clients/UIClients.h"
#include "zevovaze/Cloud/RdSkyshelf.h"
#include "zevovaze/Joining/Joining.h"
#include "zevovaze/Joining/UserMode8021X.h"
#include "zevovaze/Notifications/AutoHotspot.h"
#include "zevovaze/Notifications/ColocatedBanner.h"
#include "zevovaze/Notifications/PeerlinkNotices.h"
#include "zevovaze/Notifications/RecommendationBanner.h"
#include "zevovaze/State/Diagnostics.h"
#include "zevovaze/State/Health.h"
#include "zevovaze/State/Scanning.h"
#include "zevovaze/State/UIState.h"

namespace zevovaze {

/// The subjects of the agent, each of which owns its state. The other classes of this folder turn requests and events
/// into calls of these.
struct Subjects {
  /// Throws `std::system_error` if another agent of this user is running.
  Subjects(const SerialQueue& queue, bool isRescueimage, RdWiFiClient::EventHandler onRadioEvent,
           std::shared_ptr<UserAgent> daemonRequests);

  /// The window comes first: a second agent fails on its socket before it has said anything to the radio daemon.
  wavepanes::DialogWindow window;
  UserDefaults defaults{std::string{agentServiceName}};
  RdWiFiClient wifi;
  const Context context;

  UIClients clients;
  UIState uiState{context, clients, [this] { health.runWiFiDiagnostics(); }};
  Scanning scanning{context, clients, uiState, window};
  Health health{context, clients, uiState, [this] { recommendationBanner.healthDidReportFindings(); }};
  Diagnostics diagnostics{context};
  Joining joining{context, uiState, scanning, health, window};
  UserMode8021X userMode8021X{context, uiState, window};

  RdAutoHotspotNotifications autoHotspotNotifications{context, uiState};
  ColocatedBanner colocatedBanner{context, joining};
  RecommendationBanner recommendationBanner{context, health, joining};
  PeerlinkNotices peerlinkNotices{context};
  std::optional<RdSkyshelf> cloudSyncEngine;  ///< Only an administrator's agent has one.
};

}  // namespace zevovaze
