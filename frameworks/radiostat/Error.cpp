/*
 * Gives each error code its name and builds from it what a client receives. `reason()` looks the
 * name up in the table, `description()` adds the number, and `object()` packs both with the domain
 * for the journey. On the other side, the comparison recognises such an object by its domain and
 * number.
 */
#include "frameworks/radiostat/Error.h"

#include <algorithm>

#include <fmt/format.h>

#include "platform/base/Enumeration.h"

namespace radiostat {
namespace {

// A new `ErrorCode` needs a line here too. Without one its reason is empty, and a code 9034 would
// be described as " (9034)". The names cannot be derived from the enumerators, as `sqliteNotOK`
// and "SQLiteNotOK" show.
constexpr platform::Case<ErrorCode> errorReasons[] = {
    {ErrorCode::internalError, "RSErrorCodeInternalError"},
    {ErrorCode::messageNoMessageForUUID, "RSErrorCodeMessageNoMessageForUUID"},
    {ErrorCode::messageNotRegistered, "RSErrorCodeMessageNotRegistered"},
    {ErrorCode::submissionModelFailure, "RSErrorCodeSubmissionModelFailure"},
    {ErrorCode::notRegistered, "RSErrorCodeNotRegistered"},
    {ErrorCode::lacksRequiredArgument, "RSErrorCodeLacksRequiredArgument"},
    {ErrorCode::undeterminedSubmissionIdentifier, "RSErrorCodeUndeterminedSubmissionIdentifier"},
    {ErrorCode::incorrectNumberOfQueryableIdentifiers, "RSErrorCodeIncorrectNumberOfQueryableIdentifiers"},
    {ErrorCode::fileSystemError, "RSErrorCodeFileSystemError"},
    {ErrorCode::unsupportedByEndpoint, "RSErrorCodeUnsupportedByEndpoint"},
    {ErrorCode::queryableMetricsAlreadyRegisteredForProcess, "RSErrorCodeQueryableMetricsAlreadyRegisteredForProcess"},
    {ErrorCode::incompleteSampleData, "RSErrorCodeIncompleteSampleData"},
    {ErrorCode::sqliteNotOK, "RSErrorCodeSQLiteNotOK"},
    {ErrorCode::ccaMissing, "RSErrorCodeCCAMissing"},
    {ErrorCode::rssiMissing, "RSErrorCodeRSSIMissing"},
    {ErrorCode::txRxFrameCountersMissing, "RSErrorCodeTxRxFrameCountersMissing"},
    {ErrorCode::txLatencyBeMissing, "RSErrorCodeTxLatencyBeMissing"},
    {ErrorCode::txCompletionsMissing, "RSErrorCodeTxCompletionsMissing"},
    {ErrorCode::heVHTMCSMissing, "RSErrorCodeHEVHTMCSMissing"},
    {ErrorCode::neverAssociated, "RSErrorCodeNeverAssociated"},
    {ErrorCode::otherMissing, "RSErrorCodeOtherMissing"},
    {ErrorCode::txOutputBelowExpectedMissing, "RSErrorCodeTxOutputBelowExpectedMissing"},
    {ErrorCode::clientNotEntitled, "RSErrorCodeClientNotEntitled"},
    {ErrorCode::noPersistenceFile, "RSErrorCodeNoPersistenceFile"},
    {ErrorCode::noObscureKeyFile, "RSErrorCodeNoObscureKeyFile"},
    {ErrorCode::txCompletionSnapshotMissing, "RSErrorCodeTxCompletionSnapshotMissing"},
};

}  // namespace

// The argument only selects the overload. The function belongs in the namespace of `ErrorCode`,
// where a call from another namespace finds it by the argument's type.
constexpr auto& cases(ErrorCode) { return errorReasons; }

std::string_view RSError::reason() const { return platform::caseText(code, ""); }

std::string RSError::description() const { return fmt::format("{} ({})", reason(), static_cast<std::int64_t>(code)); }

platform::ErrorObject RSError::object() const {
  return {.domain = std::string{errorDomain},
          .code = static_cast<std::int64_t>(code),
          .description = description(),
          .failureReason = std::string{reason()}};
}

bool operator==(const platform::ErrorObject& error, ErrorCode code) {
  // The number alone would not do, because other domains, such as that of `connectionError`, have
  // numbers of their own. The texts are not compared.
  return error.domain == errorDomain && error.code == static_cast<std::int64_t>(code);
}

}  // namespace radiostat
