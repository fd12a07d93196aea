#pragma once

#include "radiostatd/Driver/RSLogsnare.h"
#include "radiostatd/Probes/CaptiveServer.h"
#include "radiostatd/Recovery/QuickRecovery.h"
#include "radiostatd/Recovery/SlowRecovery.h"
#include "radiostatd/Sampling/InfrastructureRadio.h"
#include "radiostatd/Sampling/MessageSource.h"

namespace radiostatd {

/// What all studies work with. It lives as long as the process.
struct StudyContext {
  const SerialQueue engineQueue;
  MessageSource& messages;
  InfrastructureRadio& radio;
  /// Saves the daemon's state before it returns. A study calls it between charging a budget and acting, or each kill
  /// right after a reset would allow another reset. It waits for the engine's queue, so never call it there.
  const std::function<void()> persist;

  /// Samples and decisions wait for the driver here, and not on the engine's queue.
  const SerialQueue studyQueue{"morvanesys.wifi.analytics.dpsReadWriteQ"};
  /// Questions to the diagnostics framework wait here, so that they delay no sample.
  const SerialQueue probeQueue{"morvanesys.wifi.analytics.peerDiagnosticsQ"};

  DPSQuickRecoveryRecommendationEngine quickRecovery{};
  RecommendationEngine slowRecovery{};
  CaptiveServer captiveServer{probeQueue};
  RSLogsnare logsnare{};
};

}  // namespace radiostatd
