/*
 * Acts out the steps of a soft-error report as the policy of the process dictates. `make` gives
 * out an object only while the policy is available; `offerReport` and `openReport` then consult
 * the policy again, so a change also affects objects that exist already.
 */
#include "platform/sinks/SoftError.h"

#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/sinks/EventSink.h"

namespace platform {
namespace {

constexpr LogHandle softErrorLogger{"morvanesys.platform", "softError"};

}  // namespace

SoftError::Policy& SoftError::policy() { return Process::current().the<Policy>(); }

std::optional<SoftError> SoftError::make(std::string name) {
  return policy().isAvailable ? std::optional{SoftError{std::move(name)}} : std::nullopt;
}

void SoftError::submitMetric() const { eventSink::send(metricName, {{"name", name_}}); }

bool SoftError::offerReport(std::string_view message) const {
  softErrorLogger.log("{}: {}", name_, message);
  return policy().acceptsOffers;
}

void SoftError::openReport(std::string_view link,
                           const std::function<void(std::optional<std::string>)>& completion) const {
  // `completion` runs before this method returns, with an error text here and with none after the
  // link has been logged.
  if (!policy().opensReports) return completion("No problem-report tool");
  softErrorLogger.log("{}: to report it, open {}", name_, link);
  completion(std::nullopt);
}

}  // namespace platform
