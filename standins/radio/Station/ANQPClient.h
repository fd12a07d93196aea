#pragma once

#include "platform/drvbus/GASRecords.h"
#include "standins/radio/Station/Survey.h"

namespace standins::radio {

/// Puts ANQP queries to the networks of the configuration, which answer with those of their elements that were asked
/// for.
class ANQPClient final : public Survey {
 public:
  explicit ANQPClient(Chip& chip);

 private:
  std::int32_t start(const Reader& reader, const drvbus::morvane80211_gas_request& request);
  void reportEnd() override;

  drvbus::morvane80211_gas_done outcome_;
};

}  // namespace standins::radio
