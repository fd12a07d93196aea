/*
 * Turns a leaked service registration into either a metric or a problem report. The platform
 * reporter is made on the first call and shared by later ones; without it the call throws before
 * anything is sent. For a report the user is asked first, and only after acceptance is a link
 * built from percent-encoded values and opened.
 */
#include "PeerFabric/MorvaneDevice/SoftErrorReporter.h"

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

/// The name of a service is a client's text, so the characters that separate a query's parts are encoded too.
std::string percentEncoded(std::string_view text) {
  constexpr std::string_view plain = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-._~";
  std::string encoded;
  for (const char character : text) {
    // The cast keeps a byte above 7F from being formatted as a negative number where char is
    // signed: "é" in UTF-8 becomes %C3%A9.
    encoded += plain.find(character) != plain.npos ? std::string(1, character)
                                                   : fmt::format("%{:02X}", static_cast<std::uint8_t>(character));
  }
  return encoded;
}

std::string problemReportLink(const std::string& serviceText, std::uint32_t anomalyBitmap) {
  const auto title =
      fmt::format("[SoftError] Wi-Fi FENNEL Service Registration {} Leaked [{}]", serviceText, anomalyBitmap);
  // The fields are views, so the title needs a named string that lives until the pairs are built.
  const std::pair<std::string_view, std::string_view> fields[] = {
      {"Title", title},
      {"Description",
       "Please attach a system diagnostic archive. Which application was running? Did you see performance issues?"},
      {"AutoDiagnostics", "phone"},
      {"ComponentID", "1"},
      {"ComponentName", "WiFi Fennel"},
      {"ComponentVersion", "All"},
      {"Classification", "Other Bug"},
      {"ExtensionIdentifiers", "morvanesys.DiagnosticExtensions.WiFi"},
  };
  std::vector<std::string> pairs;
  for (const auto& [key, value] : fields) pairs.push_back(fmt::format("{}={}", key, percentEncoded(value)));
  return fmt::format("bugdrop://new?{}", fmt::join(pairs, "&"));
}

}  // namespace

void SoftErrorReporter::reportLeakedServiceRegistration(const std::string& serviceText, std::uint32_t anomalyBitmap,
                                                        bool wantsProblemReport) {
  // An empty result is kept as well: later calls don't try again and throw notSupported.
  std::call_once(made_, [&] { softError_ = platform::SoftError::make("FENNEL Service Registration"); });
  if (!softError_) throw WiFiError{Morvane80211Status::notSupported};
  if (!wantsProblemReport) return softError_->submitMetric();

  if (!softError_->offerReport("[Internal Only] Leaked Wi-Fi FENNEL Service " + serviceText)) {
    throw WiFiError{Morvane80211Status::timeout};
  }
  // The handler captures nothing, so it doesn't depend on this object's lifetime. An error here is
  // logged, not thrown to the caller.
  softError_->openReport(problemReportLink(serviceText, anomalyBitmap), [](const std::optional<std::string>& error) {
    if (error) driverLogger.logError("Failed to create Bugdrop with error: {}", *error);
  });
}

}  // namespace peerlink
