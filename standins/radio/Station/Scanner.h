#pragma once

#include "platform/drvbus/ScanRecords.h"
#include "standins/radio/Station/FetchedResults.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

/// Answers the scan requests with the networks of the configuration. One scan runs at a time. Its results are handed
/// out one by one to the reader that has asked for it, after it has ended.
class Scanner final : public Subject {
 public:
  Scanner(Chip& chip, Station& station);

  void conditionsChanged() override;
  void interfaceRemoved(Role role) override { results_.interfaceRemoved(role); }
  void clientRemoved(ClientID client) override { results_.remove(client); }

 private:
  /// An empty list matches everything.
  struct Filter {
    std::vector<std::string> ssids;
    std::vector<MACAddress> bssids;
  };

  template <class Record>
  void answer(drvbus::Request number, Filter (*filterOf)(const Record&));
  std::int32_t start(const Reader& reader, const drvbus::morvane80211_scan_plan& plan, const Filter& filter);
  void finish();

  Chip& chip_;
  Station& station_;
  FetchedResults results_;
};

}  // namespace standins::radio
