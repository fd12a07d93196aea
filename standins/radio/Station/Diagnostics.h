#pragma once

#include "standins/radio/Station/Station.h"

namespace standins::radio {

/// Answers the requests for the state and quality of the station's link, and for the firmware's dumps. The link's
/// quality follows from its network's signal strength, rate and channel load. A reset counts as a firmware trap.
class Diagnostics final : public Subject {
 public:
  Diagnostics(Chip& chip, const Station& station);

  void resetBegan() override { lastTrap_ = synchronizedTime(); }

 private:
  void enterLinkState();
  void enterRates();
  void enterDumps();
  /// `read()` returns a word or bytes. It is called only while the station has joined a network.
  template <class F>
  void answerAboutLink(drvbus::Request number, F read);
  ByteString trapDump() const;

  Chip& chip_;
  const Station& station_;
  std::optional<std::uint64_t> lastTrap_;
};

}  // namespace standins::radio
