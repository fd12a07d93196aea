#pragma once

#include <atomic>
#include <functional>
#include <optional>
#include <string>

namespace platform {

/// Reports one kind of fault that the radio survives. The class stands in for the radio policy service and the
/// problem-report tool: a metric goes to the event sink, and the link to a report is logged instead of opened.
class SoftError {
 public:
  static constexpr auto metricName = "morvanesys.wifi.softError";

  /// The behaviour of this process's stand-in, which a test may change.
  struct Policy {
    std::atomic<bool> isAvailable = true;
    std::atomic<bool> acceptsOffers = true;
    std::atomic<bool> opensReports = true;
  };
  static Policy& policy();

  static std::optional<SoftError> make(std::string name);

  void submitMetric() const;
  /// Tells whether the user wants to file a report about `message`.
  bool offerReport(std::string_view message) const;
  void openReport(std::string_view link, const std::function<void(std::optional<std::string> error)>& completion) const;

 private:
  explicit SoftError(std::string name) : name_{std::move(name)} {}

  std::string name_;
};

}  // namespace platform
