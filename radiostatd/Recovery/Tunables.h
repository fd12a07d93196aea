#pragma once

#include "radiostatd/Preferences/PreferenceGroup.h"

namespace radiostatd {

/// The tunables of the studies, the recovery decisions and the populator: keys of the daemon's user defaults, with
/// their defaults. A change takes effect while the daemon runs, so read once what must stay the same during a study.
///
///     const auto samples = RecommendationPreferences::sharedObject().dps_interrogation_sample_count();
class RecommendationPreferences {
  using Switch = Preference<bool>;
  using Unsigned = Preference<std::uint64_t>;
  using Signed = Preference<std::int64_t>;

  PreferenceGroup all_{SerialQueue{"morvanesys.wifi.analytics.preferences"}};

 public:
  static const RecommendationPreferences& sharedObject();

  /// How many samples a study of DNS symptoms takes, and at which of them, counted from 1, it decides. The decision
  /// compares samples, so it needs two, whatever the tunables say.
  struct DNSSampling {
    std::uint64_t count = 0;
    std::uint64_t decision = 0;
  };
  DNSSampling dnsSampling() const;

  // The slow recovery of a datapath stall (DPS): a capture of the driver's logs, then a firmware trap as watchdog (WD).
  // CCA, the clear channel assessment, is the percentage of time in which the channel is busy.
  Switch disable_dps_wd{all_, "disable_dps_wd", false};
  Switch force_dps_recommend_always{all_, "force_dps_recommend_always", false};  ///< Fakes a stall.
  Unsigned minutes_between_dps_wd{all_, "minutes_between_dps_wd", 360};
  Unsigned dps_wd_cca{all_, "dps_wd_cca", 50};  ///< From this CCA on, the channel explains the stall.
  Unsigned dps_stall_dur_for_wd{all_, "dps_stall_dur_for_wd", 15};  ///< In seconds.
  Unsigned dps_capture_evaluated_at_sample{all_, "dps_capture_evaluated_at_sample", 5};
  Unsigned dps_trap_evaluated_at_sample{all_, "dps_trap_evaluated_at_sample", 10};

  // The study of a datapath stall.
  Unsigned dps_interrogation_sample_count{all_, "dps_interrogation_sample_count", 10};
  Unsigned dps_duration_between_samples{all_, "dps_duration_between_samples", 1000};  ///< In milliseconds.
  Unsigned dps_report_sent_after{all_, "dps_report_sent_after", 120};                 ///< In seconds.

  // The quick reset of the chip. A bin is an index into a histogram of the samples.
  Switch disable_fast_dps_wd{all_, "disable_fast_dps_wd", false};
  Switch disable_fast_dps_validation_for_test{all_, "disable_fast_dps_validation_for_test", false};
  Unsigned minutes_between_fast_dps_wd_screen_on{all_, "minutes_between_fast_dps_wd_screen_on", 1440};
  Unsigned minutes_between_fast_dps_wd_screen_off{all_, "minutes_between_fast_dps_wd_screen_off", 1440};
  /// In percent.
  Unsigned prediction_probability_threshold_deskware{all_, "prediction_probability_threshold_deskware", 50};
  Unsigned reset_cca_bin_threshold{all_, "reset_cca_bin_threshold", 4};
  Unsigned reset_legacy_chipset_cca_bin_threshold{all_, "reset_legacy_chipset_cca_bin_threshold", 3};
  Unsigned reset_rssi_bin_threshold{all_, "reset_rssi_bin_threshold", 2};
  Unsigned reset_fennel_activity_threshold{all_, "reset_fennel_activity_threshold", 40};

  // The study of DNS symptoms, and its recovery. Its samples count from 1, and its durations are in milliseconds.
  Unsigned dns_symptoms_trap_evaluated_at_sample{all_, "dns_symptoms_trap_evaluated_at_sample", 10};
  Unsigned dns_symptoms_interrogation_sample_count{all_, "dns_symptoms_interrogation_sample_count", 21};
  Unsigned dns_symptoms_duration_between_samples_before_trap{all_, "dns_symptoms_duration_between_samples_before_trap",
                                                             1000};
  Unsigned dns_symptoms_duration_between_samples_after_trap{all_, "dns_symptoms_duration_between_samples_after_trap",
                                                            10000};
  Unsigned minutes_between_symptoms_dps_wd_screen_on{all_, "minutes_between_symptoms_dps_wd_screen_on", 720};
  Unsigned minutes_between_symptoms_dps_wd_screen_off{all_, "minutes_between_symptoms_dps_wd_screen_off", 720};
  Unsigned reset_score_threshold{all_, "reset_score_threshold", 25};
  Unsigned dps_symptoms_average_cca_threshold{all_, "dps_symptoms_average_cca_threshold", 35};

  // Peer diagnostics (PD), which ask nearby devices how their links are.
  Unsigned minutes_between_peer_diagnostics_trigger_for_dns_stall{
      all_, "minutes_between_peer_diagnostics_trigger_for_dns_stall", 30};
  Unsigned minutes_between_peer_diagnostics_trigger_for_other_issues{
      all_, "minutes_between_peer_diagnostics_trigger_for_other_issues", 30};
  Signed reset_pd_rssi_threshold{all_, "reset_pd_rssi_threshold", -70};  ///< The least RSSI of a good link, in dBm.
  Unsigned reset_pd_cca_threshold{all_, "reset_pd_cca_threshold", 50};   ///< The highest CCA of a good link.

  // The study of slow Wi-Fi.
  Unsigned slow_wifi_interrogation_sample_count{all_, "slow_wifi_interrogation_sample_count", 7};
  Unsigned slow_wifi_duration_between_samples{all_, "slow_wifi_duration_between_samples", 5000};  ///< In milliseconds.
  Unsigned slow_wifi_report_sent_after{all_, "slow_wifi_report_sent_after", 32};                  ///< In seconds.

  // The populator's search for the driver's statistics channels (Countertap, CTP).
  Unsigned ctp_rescan_budget_less_than_previous_max_channels_seconds{
      all_, "ctp_rescan_budget_less_than_previous_max_channels_seconds", 1800};
  Unsigned ctp_rescan_budget_exploratory_seconds{all_, "ctp_rescan_budget_exploratory_seconds", 21600};
  Unsigned ctp_rescan_new_phy_delay_seconds{all_, "ctp_rescan_new_phy_delay_seconds", 30};
  Unsigned ctp_persist_delay_seconds{all_, "ctp_persist_delay_seconds", 180};

  // The daemon's report on its own work.
  Unsigned work_report_seconds{all_, "work_report_seconds", 3600};
  Switch work_report_logs_enabled{all_, "work_report_logs_enabled", true};

  // These are only logged.
  Switch disable_recommendation_engine{all_, "disable_recommendation_engine", false};
  Unsigned prediction_probability_threshold{all_, "prediction_probability_threshold", 60};
  Switch disable_slow_wifi_wd{all_, "disable_slow_wifi_wd", false};
  Unsigned minutes_between_slow_wifi_wd{all_, "minutes_between_slow_wifi_wd", 30};
  Switch disable_slow_wifi_dps_is_priority_network{all_, "disable_slow_wifi_dps_is_priority_network", false};
};

}  // namespace radiostatd
