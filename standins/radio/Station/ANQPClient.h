#pragma once

#include <deque>

#include "platform/drvbus/GASRecords.h"
#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// Puts ANQP queries to the networks of the configuration, which answer with those of their elements that were asked
/// for. One query runs at a time, and its results are handed out one by one after it has ended, to the user client that
/// has asked.
class ANQPClient final : public Subject {
 public:
  explicit ANQPClient(Chip& chip);

  void conditionsChanged() override;
  void interfaceRemoved(Role role) override;

 private:
  std::int32_t start(const drvbus::morvane80211_gas_request& request);
  void finish();
  std::int32_t answerWithNextResult(Call& call);

  Chip& chip_;
  Chip::Job end_;  ///< It is set while a query runs.
  std::pair<ClientID, std::uint32_t> asker_;
  std::deque<drvbus::morvane80211_gas_result> results_;
};

}  // namespace standins::radio
