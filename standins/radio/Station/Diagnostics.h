#pragma once

#include "standins/radio/Station/Station.h"

namespace standins::radio {

/// What the radio tells those who watch over it: the state and quality of the station's link, and the dumps of its
/// firmware. The link is as good as its network's signal strength and carries no traffic; a reset counts as a
/// trap.
class Diagnostics final : public Subject {
 public:
  Diagnostics(Chip& chip, const Station& station);

  void resetBegan() override { lastTrap_ = synchronizedTime(); }

 private:
  void enterLinkState();
  void enterRates();
  void enterDumps();
  /// `read()` gives the word or the bytes; it is asked only while the station has joined a network.
  template <class F>
  void answerAboutLink(drvbus::Request number, F read);
  ByteString trapDump() const;

  Chip& chip_;
  const Station& station_;
  std::optional<std::uint64_t> lastTrap_;
};

}  // namespace standins::radio
