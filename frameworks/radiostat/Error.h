#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/value/ErrorObject.h"

namespace radiostat {

inline constexpr std::string_view errorDomain = "morvanesys.wifi.analytics.errordomain";

/// Why the analytics daemon could not do what was asked. Clients rely on the numbers.
enum class ErrorCode : std::int64_t {
  internalError = 9003,
  messageNoMessageForUUID = 9004,
  messageNotRegistered = 9005,
  submissionModelFailure = 9007,
  notRegistered = 9009,
  lacksRequiredArgument = 9010,
  undeterminedSubmissionIdentifier = 9012,
  incorrectNumberOfQueryableIdentifiers = 9013,
  fileSystemError = 9015,
  unsupportedByEndpoint = 9016,
  queryableMetricsAlreadyRegisteredForProcess = 9017,
  incompleteSampleData = 9018,
  sqliteNotOK = 9020,
  ccaMissing = 9021,
  rssiMissing = 9022,
  txRxFrameCountersMissing = 9023,
  txLatencyBeMissing = 9024,
  txCompletionsMissing = 9025,
  heVHTMCSMissing = 9026,
  neverAssociated = 9027,
  otherMissing = 9028,
  txOutputBelowExpectedMissing = 9029,
  clientNotEntitled = 9030,
  noPersistenceFile = 9031,
  noObscureKeyFile = 9032,
  txCompletionSnapshotMissing = 9033,
};

/// An error of `errorDomain`. It is a record and no exception, since an answer may carry it beside a result.
struct RSError {
  RSError(ErrorCode code) : code{code} {}

  std::string_view reason() const;  ///< The name of the code: "RSErrorCodeNotRegistered".
  std::string description() const;  ///< "RSErrorCodeNotRegistered (9009)"
  /// The form in which it travels to a client.
  platform::ErrorObject object() const;

  bool operator==(const RSError&) const = default;

  ErrorCode code;
};

/// Whether an error that a client has received is the daemon's error `code`.
bool operator==(const platform::ErrorObject& error, ErrorCode code);

/// What an operation gives: a result, an error, both (a message that is only partly filled) or neither.
template <class T>
struct Outcome {
  std::optional<T> result;
  std::optional<RSError> error;
};

}  // namespace radiostat
