#pragma once

#include "platform/drvbus/GASRecords.h"
#include "standins/radio/Chip/Chip.h"
#include "standins/radio/Station/FetchedResults.h"

namespace standins::radio {

/// Puts ANQP queries to the networks of the configuration, which answer with those of their elements that were asked
/// for. One query runs at a time. Its results are handed out one by one to the reader that has asked, after it has
/// ended.
class ANQPClient final : public Subject {
 public:
  explicit ANQPClient(Chip& chip);

  void conditionsChanged() override;
  void interfaceRemoved(Role role) override { results_.interfaceRemoved(role); }
  void clientRemoved(ClientID client) override { results_.remove(client); }

 private:
  std::int32_t start(const Reader& reader, const drvbus::morvane80211_gas_request& request);
  void finish();

  Chip& chip_;
  drvbus::morvane80211_gas_done outcome_;
  FetchedResults results_;
};

}  // namespace standins::radio
