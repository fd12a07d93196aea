/*
 * Gets a network activity message and checks it for the statistics that a report cannot do
 * without. If some are missing although there has been an association, it has the driver's
 * channels rescanned and gets the message once more. Where there was none, missing data is
 * expected and no rescan follows, unless one is forced. Only a message that ends without an error
 * receives the channel information.
 */
#include "radiostatd/Sampling/NetworkActivityQuery.h"

#include "radiostatd/Population/Fills/Population.h"
#include "radiostatd/Sampling/InfrastructureRadio.h"
#include "radiostatd/Sampling/MessageSource.h"

namespace radiostatd {
namespace {

struct MandatoryData {
  explicit MandatoryData(const Message& activity) {
    for (const auto& interface : activity.list("NWA_interfaceStats")) {
      hasLinkChanged = interface.sub("NWAIS_assoc").flag("NWAA_linkChanged");
      hasAssocDoneSuccess = interface.sub("NWAIS_assoc").flag("NWAA_assocDoneSuccess");
      for (const auto& peer : interface.list("NWAIS_peers")) {
        if (peer.text("NWAPS_hashID") != accessPointPeer) continue;
        // The findings add up over the access point's entries, so the three lists need not come
        // from the same one.
        hasCCA |= !peer.list("NWAPS_ccas").empty();
        hasAcCompletions |= !peer.list("NWAPS_acCompletions").empty();
        hasTxLatencyBE |= !peer.list("NWAPS_txLatencyBEs").empty();
      }
    }
  }

  // `hasAssocDoneSuccess` is not required here; it serves only as a sign of an association.
  bool isComplete() const { return hasCCA && hasLinkChanged && hasAcCompletions && hasTxLatencyBE; }

  bool hasCCA = false;
  bool hasAcCompletions = false;
  bool hasTxLatencyBE = false;
  bool hasLinkChanged = false;
  bool hasAssocDoneSuccess = false;
};

bool isMissingData(const std::optional<RSError>& error) {
  // This relies on the order of the enumeration: a code placed between these two counts as missing
  // data too.
  return error && error->code >= ErrorCode::ccaMissing && error->code <= ErrorCode::heVHTMCSMissing;
}

/// Leaves `activity` as it is when the last rescan was too recent.
void rescanAndRefill(MessageSource& source, Outcome<Message>& activity) {
  if (!source.rescanChannels(Populator::Asker::networkActivityQuery)) return;
  // The new outcome replaces the old one whole, and is judged by its error alone; the mandatory
  // fields are not examined again.
  activity = source.newMessage("NWA");
  if (isMissingData(activity.error)) {
    logger.logFault("NWActivity missing mandatory fields on rescan: {}", activity.error->reason());
  }
  logger.log("Rescan was {}", activity.error ? "not successful" : "successful");
}

}  // namespace

Outcome<Message> queryNetworkActivity(MessageSource& source, InfrastructureRadio& radio) {
  logger.logDebug("Send RSMessageTelem NWA for population... ");
  auto activity = source.newMessage("NWA");
  const MandatoryData data{*activity.result};
  // The forced error is taken even if the data turns out complete, so a rescan is then attempted
  // in any case.
  bool needsRescan = source.takeForcedStudyError();

  if (data.isComplete() && !isMissingData(activity.error)) {
    // Complete data outweighs an error of another kind, which is dropped here.
    activity.error.reset();
  } else {
    logger.log("NWA Doesn't have all fields hasCCA {} hasLinkChanged {} hasAcCompletions {} hastxLatencyBE {} error {}",
               data.hasCCA, data.hasLinkChanged, data.hasAcCompletions, data.hasTxLatencyBE,
               activity.error ? activity.error->reason() : "none");
    const bool showsAssociation = data.hasLinkChanged || data.hasAssocDoneSuccess;
    if (showsAssociation) {
      logger.log("everAssociated true due to hasLinkChanged {:d} hasAssocDoneSuccess {:d}", data.hasLinkChanged,
                 data.hasAssocDoneSuccess);
    }
    // The radio is asked only when the message itself shows no association.
    const bool wasAssociated = showsAssociation || radio.everAssociated();
    logger.log("NWActivity missing mandatory fields due to {0}, everAssociated {1}, attemptRescan {1}", activity.error,
               wasAssociated);
    if (wasAssociated) {
      // An error that is already there is kept; incomplete data without one becomes
      // `otherMissing`. If the rescan is refused, this is the error the caller gets.
      activity.error = activity.error.value_or(ErrorCode::otherMissing);
      needsRescan = true;
    } else if (activity.error && activity.error->code != ErrorCode::internalError) {
      // An internal error keeps its code, since a missing association does not explain it. Without
      // any error the incomplete message goes on as a success.
      activity.error = ErrorCode::neverAssociated;
    }
  }
  if (needsRescan) {
    rescanAndRefill(source, activity);
    logger.log("Rescan Attempt Complete");
  }

  if (!activity.error) {
    radio.populateChannelInfo(activity.result->edit("NWA_controllerStats"));
    activity.result->set("NWA_apProfile", "");
  }
  return activity;
}

}  // namespace radiostatd
