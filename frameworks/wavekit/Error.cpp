/*
 * Builds error objects for several domains, with texts from one shared lookup by number, and
 * judges from an error's code whether the password may be at fault. The domain plays no part in
 * either the text or the judgement.
 */
#include "frameworks/wavekit/Error.h"

#include "platform/base/Enumeration.h"
#include "platform/credstore/CredentialStore.h"
#include "platform/desktop/Authorization.h"
#include "platform/errors/ErrorNumber.h"

namespace wavekit {
namespace {

struct StatusText {
  std::int32_t status;
  std::string_view text;
};

/// The statuses that a user can meet. A framework cannot ask the radio library, which has the texts of all of its own.
constexpr StatusText statusTexts[] = {
    {-50, "Parameter error"},
    {-3900, "Parameter error"},
    {-3903, "Operation not supported"},
    {-3905, "Timeout"},
    {-3906, "Unspecified failure"},
    {-3909, "Association denied"},
    {-3912, "Challenge failure"},
    {-3913, "AP full"},
    {-3924, "Invalid PMK"},
    {-3925, "Supplicant timeout"},
    {platform::authorization::denied, "Authorization denied"},
};

// Asks the table above first, so its wording wins over that of the platform, then the system's
// error numbers, then the credential store. If none has a text for, say, -99999, the result is
// "Error -99999".
std::string textOfStatus(std::int32_t status) {
  for (const auto& row : statusTexts) {
    if (row.status == status) return std::string{row.text};
  }
  if (const auto* text = platform::knownErrorText(status)) return text;
  const auto text = platform::credentialStoreStatusDescription(platform::CredentialStatus{status});
  // The credential store answers "unknown" for a status without a text, which would hide the
  // number from the user.
  return text != "unknown" ? std::string{text} : "Error " + std::to_string(status);
}

platform::ErrorObject errorIn(std::string_view domain, std::int32_t status) {
  return {.domain = std::string{domain}, .code = status, .description = textOfStatus(status)};
}

}  // namespace

platform::ErrorObject posixError(std::int32_t number) { return errorIn(posixErrorDomain, number); }
platform::ErrorObject statusError(std::int32_t status) { return errorIn(statusErrorDomain, status); }
platform::ErrorObject radioError(std::int32_t status) { return errorIn(radioErrorDomain, status); }
platform::ErrorObject systemCredentialError(std::int32_t status) { return errorIn(RdErrorDomain, status); }

// A missing stored password counts too, through itemNotFound. A timeout (-3905) or a denied
// association (-3909) does not, as neither is in the list.
bool mayBeWrongPassword(const platform::ErrorObject& error) {
  constexpr std::int64_t statuses[] = {
      -3900,  // Parameter error
      -3906,  // Unspecified failure
      -3910,  // Authentication algorithm unsupported
      -3912,  // Challenge failure
      -3924,  // Invalid PMK
      -3925,  // Supplicant timeout
      platform::rawValue(platform::CredentialStatus::itemNotFound),
  };
  return std::ranges::count(statuses, error.code) > 0;
}

}  // namespace wavekit
