#pragma once

#include "frameworks/wavekit/Requests.h"

namespace zevovaze {

struct Subjects;

/// Tells the subjects of each event of the radio daemon that concerns them.
class RadioEvents {
 public:
  explicit RadioEvents(Subjects& subjects) : subjects_{subjects} {}

  void handle(const wavekit::Event& event);

 private:
  void updateUIStateAndScanning();
  void powerStateDidChange();
  void ssidDidChange();
  void bssidDidChange();
  void withdrawOffers();
  void modeDidChange();
  void joinDidComplete(bool isAutoJoin);
  void realTimeModeDidChange(bool isInProgress);
  void preferencesDidChange();
  void updateNetworkPath();

  Subjects& subjects_;
  bool hasHeardFromDaemon_ = false;
  bool isNetworkPathAvailable_ = false;
};

}  // namespace zevovaze
