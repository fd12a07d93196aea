/*
 * Passes requests to the driver and repeats a refused withdrawal from a timer that is filed under
 * the name of its hold. A new withdrawal of the same hold replaces the waiting one.
 */
#include "peerlinkdCore/FennelLink/Withdrawals.h"

#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

constexpr int mostWithdrawalRetries = 5;
constexpr TimeInterval withdrawalRetryDelay = 2s;

}  // namespace

void Withdrawals::send(const std::string& hold, bool isActive, const std::function<void()>& request) {
  if (!isActive) return withdraw(hold, request, mostWithdrawalRetries);
  // If this throws, the waiting withdrawal stays in place. Only a hold that the driver has granted
  // cancels it.
  request();
  retries_.erase(hold);
}

void Withdrawals::withdraw(const std::string& hold, const std::function<void()>& request, int retriesLeft) {
  const auto former = retries_.extract(hold);  // Its handler may be the caller.
  try {
    request();
  } catch (const WiFiError& error) {
    // Five retries make six attempts in all. An error that is not transient ends them early.
    if (retriesLeft == 0 || !isTransient(error)) throw;
    retries_[hold] = {withdrawalRetryDelay, fennelMain(), [=, this] {
                        try {
                          withdraw(hold, request, retriesLeft - 1);
                        } catch (const WiFiError& again) {
                          interfaceLogger.logError("Failed again to withdraw {}: {}", hold, again);
                        }
                      }};
    throw;
  }
}

}  // namespace peerlink
