#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"
#include "platform/notices/Notices.h"

namespace peerlink {

class NANWiFiDriver;

/// Turns the driver's running totals for one datapath into their growth since a baseline. The first report is the
/// baseline and is given as it is. Whoever posts `resetNotification` moves the baseline to that moment.
class NANStatisticsBaseline {
 public:
  using Report = hopkit::WiFiAwareDataSessionStatisticsReport;

  static constexpr std::string_view resetNotification = "morvanesys.vidcast.isPlayingAmbientAudioChanged";

  explicit NANStatisticsBaseline(NANWiFiDriver& driver) : driver_{driver} {}
  NANStatisticsBaseline(const NANStatisticsBaseline&) = delete;

  /// Throws what the driver throws.
  Report report(const WiFiAddress& peerDataAddress);
  void stopObserving() { resetObserver_ = {}; }

 private:
  void resetStatisticsBaseline();

  NANWiFiDriver& driver_;
  WiFiAddress peerDataAddress_;
  std::optional<Report> recentDataSessionStatisticsReport_;
  platform::NoticeObserver resetObserver_;
};

}  // namespace peerlink
