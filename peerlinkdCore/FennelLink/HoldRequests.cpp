/*
 * Runs each request at once and keeps at most one waiting repeat per hold. Only withdrawals and
 * restorations that fail with a transient error are repeated, up to five times at intervals of two
 * seconds.
 */
#include "peerlinkdCore/FennelLink/HoldRequests.h"

#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

constexpr int mostHoldRetries = 5;
constexpr TimeInterval holdRetryDelay = 2s;

}  // namespace

void HoldRequests::send(const std::string& hold, HoldChange change, const std::function<void()>& request) {
  if (change != HoldChange::take) return insist(hold, request, mostHoldRetries);
  request();
  // Reached only if the request did not throw. A repeat left waiting from an earlier withdrawal
  // would undo the hold just taken.
  retries_.erase(hold);
}

void HoldRequests::insist(const std::string& hold, const std::function<void()>& request, int retriesLeft) {
  const auto former = retries_.extract(hold);  // Its handler may be the caller.
  try {
    request();
  } catch (const WiFiError& error) {
    if (retriesLeft == 0 || !isTransient(error)) throw;
    retries_[hold] = {holdRetryDelay, fennelMain(), [=, this] {
                        try {
                          insist(hold, request, retriesLeft - 1);
                        } catch (const WiFiError& again) {
                          interfaceLogger.logError("Failed again to change the hold {}: {}", hold, again);
                        }
                      }};
    throw;
  }
}

}  // namespace peerlink
