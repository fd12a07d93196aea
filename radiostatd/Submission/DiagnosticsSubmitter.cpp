/*
 * Turns a diagnostics report into a fault signature and asks the fault reporter for a snapshot
 * under it. `deliver` has `signatureOf` pick a builder by the report's key, and a builder may find
 * that the report calls for no snapshot. Stall reports are named after the recovery action taken;
 * slow-Wi-Fi reports share one name and carry the recovery reason as context.
 */
#include "radiostatd/Submission/DiagnosticsSubmitter.h"

#include "frameworks/radiostat/MessageForms.h"
#include "platform/sinks/Reporters.h"
#include "platform/sinks/Sink.h"
#include "radiostatd/Recovery/Verdicts.h"
#include "radiostatd/Submission/TxFailures.h"

namespace radiostatd {
namespace {

constexpr auto snapshotDuration = 10s;
// Reasons from 0 up to and including this one lead to a snapshot.
constexpr std::uint32_t lastKnownRecoveryReason = 17;

struct ReportedAction {
  StudyAction action;
  const char* logName;
  const char* type;
  const char* subType;
  // Rows that set this put the transmission error of the report into the signature's context.
  bool namesTxError = false;
};

/// A report is named after the first action of this table that the study has taken.
constexpr ReportedAction reportedActions[] = {
    {StudyAction::slowReset, "Slow DPS Reset", "DPS.Stall", "sDPS", true},
    {StudyAction::quickReset, "Fast DPS Reset", "DPS.Stall", "fDPS", true},
    {StudyAction::dnsReset, "Symptoms DNS Reset", "DNS.Stall", "sDNS.Reset"},
    {StudyAction::dnsReassociation, "Symptoms DNS Reassoc", "DNS.Stall", "sDNS.Reassoc"},
};

FaultSignature wifiSignature(std::string type, std::string subType, std::string context = {}) {
  return {"WiFi", std::move(type), std::move(subType), std::move(context), "radiostatd"};
}

// The context is "TE3" for a major type of 3, and "NoTE" for a type of 0.
std::string txErrorContext(const Message& report) {
  logger.log("{}", report.has("DPSR_snapshot") ? "Found - snapshot submessage" : "snapshot submessage not found");
  const auto type = txFailuresOf(report.sub("DPSR_snapshot")).majorType;
  return type == 0 ? "NoTE" : fmt::format("TE{}", type);
}

std::optional<FaultSignature> stallSignature(const Message& report) {
  // Without this part there is no action to look up, so the signature is a fixed one.
  if (!report.has("DPSR_dpsEpiloge")) return wifiSignature("DNS.Stall", "None");
  const auto taken = report.sub("DPSR_dpsEpiloge").u32("DPSE_action");
  for (const auto& row : reportedActions) {
    // `taken` is a set of bits and may hold several actions. With both the slow and the quick
    // reset in it, the earlier row wins and the subtype is "sDPS", so the order of the table
    // matters.
    if ((taken & rawValue(row.action)) == 0) continue;
    logger.log("Found Action - {}", row.logName);
    return wifiSignature(row.type, row.subType, row.namesTxError ? txErrorContext(report) : "");
  }
  logger.log("No DPE Action found");
  return std::nullopt;
}

std::optional<FaultSignature> slowWiFiSignature(const Message& report) {
  const auto reason = report.sub("SWFR_slowNotice").u32("RSTTELEMSWFN_recoveryReason");
  // Reason 17 still gives the context "recoveryReason 0x11", while 18 gives no signature.
  if (reason > lastKnownRecoveryReason) return std::nullopt;
  return wifiSignature("Slow WiFi", "Slow WiFi", fmt::format("recoveryReason 0x{:x}", reason));
}

std::optional<FaultSignature> signatureOf(const Message& report) {
  if (report.is("DPSR")) return stallSignature(report);
  if (report.is("SWFR")) return slowWiFiSignature(report);
  logger.logError("No Processor for key {}", report.key());
  return std::nullopt;
}

}  // namespace

std::optional<RSError> RSDatapathDiagnosticsMessageSubmitter::deliver(const Message& message) {
  logger.log("Attempting to submit: {}", message.key());
  const auto signature = signatureOf(message);
  // A report that calls for no snapshot counts as delivered, so the caller sees no error.
  if (!signature) return std::nullopt;
  // An absent reporter is the one case that is returned as an error. It is checked only once a
  // snapshot is wanted.
  if (!sinks::faultgrab.isPresent()) {
    plainLogger.logFault("No Faultgrab reporter to submit {} to", message.key());
    return ErrorCode::submissionModelFailure;
  }

  // Bug capture limits its snapshots by itself, so a refusal is no failure of the submission.
  const bool isTaken = takeFaultSnapshot(*signature, snapshotDuration, {dictionaryRepresentation(message)});
  logger.logDebug("[WiFi {} - {} {}] Faultgrab snapshot response = {}",
                  message.is("DPSR") ? "DatapathStall" : "Slow WiFi", signature->subType, signature->subtypeContext,
                  isTaken ? "taken" : "refused");
  if (message.is("DPSR")) logger.log("Submit complete: {}", message.key());
  return std::nullopt;
}

}  // namespace radiostatd
