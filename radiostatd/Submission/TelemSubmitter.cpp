#include "radiostatd/Submission/TelemSubmitter.h"

#include "frameworks/radiostat/MessageForms.h"

namespace radiostatd {

RSTelemMessageSubmitter::RSTelemMessageSubmitter(RSMessageTelemStore& store, const SerialQueue& queue,
                                                 ConfigHandler configDidChange)
    : RSMessageTelemSubmitter{&store},
      configDidChange_{std::move(configDidChange)},
      configurationWatch_{connection_.registerConfigChangeCallback(queue, [this] { readConfiguration(); })},
      firstRead_{0s, queue, [this] { readConfiguration(); }} {}

void RSTelemMessageSubmitter::readConfiguration() {
  const auto current = connection_.configuration();
  if (!current || *current == configuration_) return;
  configuration_ = *current;
  iterateConfigChange();
}

std::optional<RSError> RSTelemMessageSubmitter::deliver(const Message& message) {
  if (message.metricID() == 0) {
    logger.logError("No submission identifier for message with key: {} and original classname: {}", message.key(),
                    message.originalClassName());
    return ErrorCode::undeterminedSubmissionIdentifier;
  }
  if (!connection_.submitMetric(message.metricID(), dictionaryRepresentation(message))) {
    logger.logError("FAILED to submit message with key: {}", message.key());
    return ErrorCode::submissionModelFailure;
  }
  logger.log("Successfully submitted message with key: {}", message.key());
  return std::nullopt;
}

}  // namespace radiostatd
