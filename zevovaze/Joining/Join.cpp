#include "zevovaze/Joining/Join.h"

namespace zevovaze {

Join::Join(RdWiFiClient& wifi, JoinDetails details, Completion onEnd)
    : details{std::move(details)}, wifi_{wifi}, onEnd_{std::move(onEnd)} {}

void Join::associate(AssociationRequest request, Completion done) {
  association_ = wifi_.associate(std::move(request), afterAssociation(std::move(done)));
}

void Join::connectToTetherDevice(Completion done) {
  association_ = wifi_.connectToTetherDevice(details.scanResult.tetherDevice.value(), details.remember,
                                             afterAssociation(std::move(done)));
}

Completion Join::afterAssociation(Completion done) {
  return then([this, done = std::move(done)](Outcome outcome) {
    association_.reset();
    done(std::move(outcome));
  });
}

void Join::abandonWork() {
  ++round_;
  question_.reset();
  if (const auto association = std::exchange(association_, std::nullopt)) wifi_.cancelAssociation(*association);
}

void Join::finish(Outcome outcome) {
  if (hasEnded()) return;
  abandonWork();
  const auto onEnd = std::move(onEnd_);
  onEnd(std::move(outcome));
}

void Join::cancel() { finish(posixError(errors::cancelled)); }

/// The radio daemon takes a cancellation for the user's answer, and would not ask again.
void Join::interrupt() { finish(posixError(details.isAskedByDaemon ? errors::busy : errors::cancelled)); }

bool isCancellation(const Outcome& outcome) {
  return outcome && outcome->domain == posixErrorDomain && outcome->code == errors::cancelled;
}

}  // namespace zevovaze
