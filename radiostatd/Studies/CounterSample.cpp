/*
 * Takes a counter sample, checks it and replaces a bad one once after a new look for the channels.
 * The integrity check of the histogram only logs: its findings do not make a sample unusable,
 * while an error or a missing CCA does.
 */
#include "radiostatd/Studies/CounterSample.h"

#include "frameworks/radiostat/Timestamp.h"

namespace radiostatd {
namespace {

bool isUsable(const Outcome<Message>& sample) {
  if (sample.error) {
    logger.logError("Got error retrieving DPSCS due to {}", *sample.error);
    return false;
  }
  const auto& peer = sample.result->sub("DPSCS_peerStats");
  examinePeerMessageForIntegrity(peer);
  if (peer.list("NWAPS_ccas").empty()) logger.logError("Failed to get CCA {}", RSError{ErrorCode::ccaMissing});
  return !peer.list("NWAPS_ccas").empty();
}

}  // namespace

void examinePeerMessageForIntegrity(const Message& peer) {
  constexpr std::size_t tooManyBins = 16;
  const auto bins = peer.list("NWAPS_txLatencyBEs");
  logger.logDebug("NWAPS_txLatencyBEs bincount {}", bins.size());
  if (bins.size() >= tooManyBins) {
    logger.logError("bin count for NWAPS_txLatencyBEs exceeds expected count {}", bins.size());
    plainLogger.logFault("Too many txLatencyBE bins in PeerMessage");
  }
  const auto labelOf = [](const Message& bin) { return bin.text("NWAHB_bin"); };
  // Compares each bin with those after it and stops at the first label that has a twin. For a, b,
  // a, b, a it logs the pairs 0/2 and 0/4 and one fault, and the second b goes unmentioned.
  for (auto bin = bins.begin(); bin != bins.end(); ++bin) {
    bool hasTwin = false;
    for (auto other = bin + 1; other != bins.end(); ++other) {
      if (labelOf(*other) != labelOf(*bin)) continue;
      hasTwin = true;
      logger.logError("Duplicate bin name: i {0} {2} j {1} {2}", bin - bins.begin(), other - bins.begin(),
                      labelOf(*bin));
    }
    if (hasTwin) return plainLogger.logFault("Malformed PeerMessage");
  }
}

std::optional<Message> takeCounterSample(MessageSource& messages) {
  auto sample = messages.newSample("DPSCS");
  // Asked before the condition, whose short circuit would otherwise skip the question whenever the
  // sample itself is bad.
  const bool isFailureForced = messages.takeForcedStudyError();
  if (!isUsable(sample) || isFailureForced) {
    if (!messages.rescanChannels(Populator::Asker::studyOrCommand)) return std::nullopt;
    sample = messages.newSample("DPSCS");
    // The second sample need only be free of an error. One that still lacks the CCA is returned.
    if (sample.error) {
      logger.logError("DPSCS retry still has error {}", *sample.error);
      return std::nullopt;
    }
  }
  sample.result->set("DPSCS_timestamp", getTelemTimestamp());
  logger.log("Adding dpsStatsContainer");
  // Moved explicitly, since a member of a local object would otherwise be copied.
  return std::move(sample.result);
}

}  // namespace radiostatd
