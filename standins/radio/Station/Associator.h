#pragma once

#include "platform/drvbus/AssociationRecords.h"
#include "standins/radio/Station/Station.h"

namespace standins::radio {

/// Answers the requests that join, leave and start a network. A join takes a moment, and the host polls for its
/// outcome.
class Associator final : public Subject {
 public:
  Associator(Chip& chip, Station& station);

  void conditionsChanged() override;
  void interfaceRemoved(Role role) override;

 private:
  std::int32_t associate(const drvbus::morvane80211_assoc_data& record);
  void finish(const Network& asked, drvbus::AssociationResult result, Station::Port port);
  /// Ends the running join, if there is one, as if the access point had never answered.
  void abandon();
  void report(drvbus::AssociationResult result, const MACAddress& bssid);
  std::int32_t changeOwnNetwork(const Call& call);

  Chip& chip_;
  Station& station_;
  Chip::Job end_;  ///< It is set while a join runs.
  drvbus::AssociationResult result_ = drvbus::AssociationResult::pending;
};

}  // namespace standins::radio
