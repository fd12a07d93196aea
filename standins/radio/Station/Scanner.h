#pragma once

#include "platform/drvbus/ScanRecords.h"
#include "standins/radio/Station/Station.h"
#include "standins/radio/Station/Survey.h"

namespace standins::radio {

/// Answers the scan requests with the networks of the configuration.
class Scanner final : public Survey {
 public:
  Scanner(Chip& chip, Station& station);

 private:
  /// An empty list matches everything.
  struct Filter {
    std::vector<std::string> ssids;
    std::vector<MACAddress> bssids;
  };

  template <class Record>
  void answer(drvbus::Request number, Filter (*filterOf)(const Record&));
  std::int32_t start(const Reader& reader, const drvbus::morvane80211_scan_plan& plan, const Filter& filter);
  void reportEnd() override;

  Station& station_;
};

}  // namespace standins::radio
