#pragma once

#include <cstdint>
#include <string_view>

/// The names and numbers that requests to the analytics daemon are made of.
namespace radiostat {

inline constexpr std::string_view serviceName = "morvanesys.radiostatd";

namespace entitlements {

inline constexpr std::string_view base = "morvanesys.private.radiostat";  ///< Every client needs it.
inline constexpr std::string_view test = "morvanesys.private.radiostat.test";
inline constexpr std::string_view firmwareTrap = "morvanesys.private.radiostat.fw-trap";
inline constexpr std::string_view performanceStudy = "morvanesys.private.radiostat.11axperfstudy";

}  // namespace entitlements

/// The daemon posts this notice when it needs a client that is not connected. If the client's token were a part of the
/// name, a client could have any notice posted with the daemon's rights, and as many different ones as it likes.
inline constexpr std::string_view wakeUpNotice = "morvanesys.radiostatd.wakeup";

/// The daemon refuses a longer token.
inline constexpr std::size_t longestToken = 256;

/// The one key of an identifier dictionary. Its value is the identifier of a metric.
inline constexpr auto queryableMetricKey = "RS_TELEM_QUERYABLE_MESSAGE_HANDLER_ID";

enum class ReplyStyle : std::int64_t {
  atOnce = 0,    ///< The answer only acknowledges the request.
  whenDone = 1,  ///< The answer waits for the samples.
};

/// Maintenance of the driver statistics and of the persistence file.
enum class ManagementCommand : std::uint64_t {
  reloadViaUnpersist,
  buildSubscription,
  errorNextCreateOrUpdateSample,
  persist,
  clearCaches,
  removePersistFiles,
  runIOLegendTest,
  scanPredicatesNotYetFound,
  forceStudyErrorFromMsg,
};

/// The keys of the device-analytics configuration. Intervals are in seconds.
namespace deviceAnalytics {

inline constexpr auto processingInterval = "RS_DEVICE_ANALYTICS_PROCESSING_INTERVAL";
inline constexpr auto ageOutInterval = "RS_DEVICE_ANALYTICS_AGE_OUT_INTERVAL";
inline constexpr auto testDateDiffDays = "RS_DEVICE_ANALYTICS_CONFIG_AGE_OUT_TEST_DAYS_DIFF";
inline constexpr auto deploymentMetricDiffDays = "RS_DEVICE_ANALYTICS_CONFIG_DEPLOYMENT_METRIC_DAYS_DIFF";
inline constexpr auto roamSamples = "RS_DEVICE_ANALYTICS_CONFIG_ROAM_SAMPLES";

}  // namespace deviceAnalytics
}  // namespace radiostat
