#include "radiostatd/Submission/Submitters.h"

#include "frameworks/radiostat/MessageForms.h"
#include "platform/sinks/Reporters.h"
#include "radiostatd/Submission/DiagnosticsSubmitter.h"

namespace radiostatd {
namespace {

class RSPlacefinderMessageSubmitter final : public RSMessageTelemSubmitter {
  using RSMessageTelemSubmitter::RSMessageTelemSubmitter;

  std::optional<RSError> deliver(const Message& message) override {
    if (!reportWiFiConnectionQuality(dictionaryRepresentation(message))) {
      logger.logError("No PLFWiFiConnectionQualityReporter to report WiFiConnectionQuality with");
      return ErrorCode::submissionModelFailure;
    }
    logger.logDebug("Successfully submitted Placefinder message with key: {}", message.key());
    return std::nullopt;
  }
};

class RSNWActivityMessageSubmitter final : public RSMessageTelemSubmitter {
  using RSMessageTelemSubmitter::RSMessageTelemSubmitter;

  static constexpr std::uint32_t reporterID = 108;
  static constexpr std::uint32_t networkActivitySymptom = 421'896;
  static constexpr std::uint32_t wifiFragmentQualifier = 5;

  std::optional<RSError> deliver(const Message& message) override {
    logger.logDebug("Attempting to submit: {}", message.key());
    const auto fragment = archiveOf(message);
    logger.logDebug("Size of {}: {}", message.originalClassName(), fragment.size());
    if (!sendSymptom({.reporterID = reporterID,
                      .reporterName = "morvanesys.wifi.analytics",
                      .code = networkActivitySymptom,
                      .qualifierIndex = wifiFragmentQualifier,
                      .extraQualifier = fragment})) {
      logger.logError("Error reporter_send()");
      return ErrorCode::submissionModelFailure;
    }
    logger.logDebug("Submit complete: {}", message.key());
    return std::nullopt;
  }
};

/// The metrics of its group are names and values, which take another path.
class RSMessageSubmitter final : public RSMessageTelemSubmitter {
  std::optional<RSError> deliver(const Message&) override {
    logger.logError("Never use submitMessage for RSMessage.");
    return ErrorCode::unsupportedByEndpoint;
  }
};

}  // namespace

std::unique_ptr<RSMessageTelemSubmitter> makeSubmitter(GroupType group, RSMessageTelemStore& store,
                                                       const SerialQueue& queue,
                                                       RSTelemMessageSubmitter::ConfigHandler configDidChange) {
  switch (group) {
    case GroupType::metricsService:
      return std::make_unique<RSTelemMessageSubmitter>(store, queue, std::move(configDidChange));
    case GroupType::locationReporter:
      return std::make_unique<RSPlacefinderMessageSubmitter>(&store);
    case GroupType::networkActivity:
      return std::make_unique<RSNWActivityMessageSubmitter>(&store);
    case GroupType::datapathDiagnostics:
      return std::make_unique<RSDatapathDiagnosticsMessageSubmitter>();
    case GroupType::radiostat:
      return std::make_unique<RSMessageSubmitter>();
    default:
      logger.logError("Unhandled RSGroupType trying to init submitter");
      return nullptr;
  }
}

}  // namespace radiostatd
