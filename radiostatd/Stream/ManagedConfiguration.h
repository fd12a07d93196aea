#pragma once

#include "platform/files/Files.h"
#include "platform/notices/Notices.h"
#include "radiostatd/Preferences/PreferenceGroup.h"

namespace radiostatd {

/// The settings of the diagnostic metric stream. They follow both the daemon's user defaults and the managed profile,
/// whichever has changed last. The profile is read at the start and at each of its notices; without one the defaults
/// return, also over the user's settings. Any thread may call.
class ManagedConfiguration {
  const SerialQueue queue_{"morvanesys.wifi.analytics.config"};
  std::vector<std::function<void()>> observers_;
  PreferenceGroup all_{queue_, [this] { tellObservers(); }};

 public:
  static constexpr auto managementNotice = "morvanesys.Tenure._managementStatusChangedForDomains";
  static constexpr auto profileNotice = "LSDaemonProfile Changed";

  static ManagedConfiguration& sharedInstance();
  /// /etc/morvane/managed/morvanesys.radiostatd.plist
  static Path profileFile();

  ManagedConfiguration();

  const SerialQueue& queue() const { return queue_; }
  /// Calls `observer` on `queue()`, once soon and then whenever a setting may have changed, until the process ends.
  void observe(std::function<void()> observer);

  Preference<bool> deepwatch_diagnostic_metrics_enabled{all_, "deepwatch_diagnostic_metrics_enabled", false};
  /// A period of 0 stops the stream.
  Preference<std::uint32_t> deepwatch_diagnostic_metrics_period_ms{all_, "deepwatch_diagnostic_metrics_period_ms",
                                                                   5000};
  /// Whether each sample also goes to the stream's forwarder.
  Preference<bool> objstore_diagnostic_metrics_enabled{all_, "objstore_diagnostic_metrics_enabled", true};
  /// These two tell whether samples are taken without an association.
  Preference<bool> deepwatch_diagnostic_metrics_before_first_assoc{
      all_, "deepwatch_diagnostic_metrics_before_first_assoc", false};
  Preference<bool> deepwatch_diagnostic_metrics_while_unassoc{all_, "deepwatch_diagnostic_metrics_while_unassoc", true};

 private:
  static void logWakeUp();
  void readProfile();
  void tellObservers() const;

  const NoticeObserver managementObserver_{managementNotice, queue_, [this] { readProfile(); }};
  const NoticeObserver profileObserver_{profileNotice, queue_, [this] { readProfile(); }};
  const NoticeObserver wakeObserver_{"morvanesys.noticehub.matching", queue_, &ManagedConfiguration::logWakeUp};
};

}  // namespace radiostatd
