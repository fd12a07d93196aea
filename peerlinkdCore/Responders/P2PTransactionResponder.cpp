/*
 * Logs each call to begin or end a transaction and hands it to the coordinator together with the
 * client's session, so that transactions a client leaves open are given back when it goes.
 */
#include "peerlinkdCore/Responders/P2PTransactionResponder.h"

#include "peerlinkdCore/Activities/ActivityLog.h"

namespace peerlink {

void P2PTransactionResponder::beginTransaction(hopkit::PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) {
  activityLogger.logInfo("{} is starting transaction: {}", *session(), hopkit::description(type));
  coordinator_.beginTransaction(type, session(), std::move(reply));
}

void P2PTransactionResponder::endTransaction(hopkit::PeerlinkSPITransactionType type, Reply<PeerlinkError> reply) {
  activityLogger.logInfo("{} is ending transaction: {}", *session(), hopkit::description(type));
  coordinator_.endTransaction(type, session(), std::move(reply));
}

}  // namespace peerlink
