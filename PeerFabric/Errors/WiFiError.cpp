#include "PeerFabric/Errors/WiFiError.h"

#include <iomanip>
#include <sstream>

#include "platform/errors/ErrorNumber.h"

namespace peerlink {
namespace {

/// The texts of the library's statuses, from -3900 downward.
constexpr std::string_view libraryStatusTexts[] = {
    "Invalid Parameters",
    "Insufficient Memory",
    "Unknown",
    "Operation Not Supported",
    "Invalid Format",
    "Timeout",
    "Unspecified failure",
    "Unsupported Capabilities",
    "Reassociation Denied",
    "Association Denied",
    "Authentication Algorithm Unsupported",
    "Invalid Authentication Sequence Number",
    "Challenge Failure",
    "AP Full",
    "Unsupported Rate Set",
    "Short Slot Unsupported",
    "DSSS/OFDM Unsupported",
    "Invalid IE",
    "Invalid Group Cipher",
    "Invalid Pairwise Cipher",
    "Invalid AKMP",
    "Unsupported RSN Version",
    "Invalid RSN Capabilities",
    "Cipher Suite Rejected",
    "Invalid PMK",
    "Supplicant Timeout",
    "Station Unsupported 802.11n Features",
    "Station Unsupported PCO Transition Time",
    "Reference Not Bound",
    "IPC Failure",
    "Operation Not Permitted",
    "Generic Error",
    "Peer Not Rangeable",
    "FTM Not Started",
    "UCM Payload Bad Length",
    "UCM Payload Invalid",
};

std::string statusText(std::int32_t status) {
  if (status == 0) return "Success";
  if (status > 0) return platform::errorText(status);
  if (status == -1) return platform::errorText(platform::lastError());
  const auto index = rawValue(Morvane80211Status::invalidParameters) - std::int64_t{status};
  if (index >= 0 && index < std::ssize(libraryStatusTexts)) return std::string{libraryStatusTexts[index]};
  return statusCodeDescription(status);
}

PeerlinkError clientErrorCode(Morvane80211Status status) {
  switch (status) {
    case Morvane80211Status::invalidPMK:
    case Morvane80211Status::cipherSuiteRejected:
      return PeerlinkError::invalidSecurityParameters;
    case Morvane80211Status::invalidFormat:
    case Morvane80211Status::invalidParameters:
      return PeerlinkError::invalidRequest;
    case Morvane80211Status::insufficientMemory:
      return PeerlinkError::insufficientResources;
    default:
      return PeerlinkError::unavailable;
  }
}

}  // namespace

std::string TestingError::description() const {
  std::ostringstream text;
  text << caseText(kind);
  if (kind == Kind::passiveDeviceFailure) text << "(reason: " << std::quoted(reason) << ")";
  return text.str();
}

std::string WiFiError::description() const {
  if (!what_.empty()) return what_;
  return std::visit(
      Overloaded{
          [](Morvane80211Status status) { return fmt::format("<Morvane80211Error {}>", statusText(rawValue(status))); },
          [](PeerlinkError code) { return fmt::format("<PeerlinkError {}>", code); },
          [](ParsingError error) { return fmt::format("<ParsingError {}>", error); },
          [](const TestingError& error) { return fmt::format("<TestingError {}>", error); },
      },
      payload_);
}

const char* WiFiError::what() const noexcept {
  if (what_.empty()) what_ = description();
  return what_.c_str();
}

void throwIfFailed(std::int32_t status) {
  if (status == 0) return;
  throw WiFiError::morvane80211(status == -1 && platform::lastError() != 0 ? platform::lastError() : status);
}

void throwLengthOutOfBounds() { throw WiFiError{ParsingError::lengthOutOfBounds}; }

void throwIncorrectType() { throw WiFiError{ParsingError::incorrectType}; }

PeerlinkError clientErrorCode(const std::exception& error) {
  if (const auto* ours = dynamic_cast<const WiFiError*>(&error)) {
    if (const auto* status = std::get_if<Morvane80211Status>(&ours->payload())) return clientErrorCode(*status);
    const auto* code = std::get_if<PeerlinkError>(&ours->payload());
    if (code != nullptr && *code != PeerlinkError::success) return *code;
  }
  return PeerlinkError::unavailable;
}

std::string statusCodeDescription(std::int32_t code) {
  return fmt::format("{}[{}]", platform::kernelReturnText(code), code);
}

}  // namespace peerlink
