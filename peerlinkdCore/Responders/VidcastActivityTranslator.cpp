#include "peerlinkdCore/Responders/VidcastActivityTranslator.h"

#include "peerlinkdCore/Activities/ActivityLog.h"
#include "peerlinkdCore/Activities/RegistrationActivity.h"
#include "peerlinkdCore/Msgport/MsgportSession.h"

namespace peerlink {
namespace {

constexpr WiFiAddress infrastructureTarget{};

WiFiAddress targetOf(const hopkit::FennelTrafficRegistrationConfiguration& registration) {
  return WiFiAddress::fromMacAddress(registration.peerAddress);
}

}  // namespace

bool VidcastActivityTranslator::Call::wantsItOn() const {
  const bool isOverInfrastructure =
      (registration.options & hopkit::FennelTrafficRegistrationOption::overInfrastructure) != 0;
  return isActive && (targetOf(registration) != infrastructureTarget || isOverInfrastructure);
}

void VidcastActivityTranslator::trafficRegistration(Registration registration, bool isActive, Completion completion) {
  calls_.push_back({std::move(registration), isActive, std::move(completion)});
  if (calls_.size() == 1) advance();
}

/// Answers the calls up to the first that the coordinator must see.
void VidcastActivityTranslator::advance() {
  for (; !calls_.empty(); calls_.pop_front()) {
    const auto& call = calls_.front();
    if (!changesNothing(call)) return forward(call);
    if (call.completion) call.completion(std::nullopt);
  }
}

bool VidcastActivityTranslator::changesNothing(const Call& call) const {
  const auto held = coordinator_.settingsHeldBy(client_, call.registration);
  if (!call.wantsItOn() || !held) return call.wantsItOn() == held.has_value();
  return targetOf(call.registration) == infrastructureTarget || held == call.registration.settings();
}

void VidcastActivityTranslator::forward(const Call& call) {
  // The coordinator may answer before it returns, so the answer is taken up in a later turn of the queue.
  auto answered = [self = weak_from_this()](const std::optional<platform::ErrorObject>& error) {
    p2pMain().async(weakly(self, [error](auto& translator) { translator.finish(error); }));
  };
  if (call.wantsItOn()) return coordinator_.updateTrafficRegistration(call.registration, client_, answered);

  coordinator_.clearTrafficRegistration(call.registration, client_, answered);
  if (targetOf(call.registration) == infrastructureTarget && !call.isActive) clearAllPeers();
}

void VidcastActivityTranslator::finish(const std::optional<platform::ErrorObject>& error) {
  const auto& call = calls_.front();
  if (!error && !call.wantsItOn() && targetOf(call.registration) == infrastructureTarget)
    notifyInvalidatedTrafficRegistration(call.registration, *client_);
  if (call.completion) call.completion(error);
  calls_.pop_front();
  advance();
}

/// The client hears that its peers have ended before it gets the answer to its call. They are cleared before its next
/// call, which may start one of them anew.
void VidcastActivityTranslator::clearAllPeers() {
  std::list<Call> clears;
  for (const auto& active : coordinator_.activeTrafficRegistrations()) {
    const bool isVidcastToPeer =
        active.uniqueIdentifier == hopkit::services::vidcast && targetOf(active) != infrastructureTarget;
    if (!isVidcastToPeer || !coordinator_.settingsHeldBy(client_, active)) continue;
    clears.push_back({.registration = {active.uniqueIdentifier, active.peerAddress}});
    notifyInvalidatedTrafficRegistration(clears.back().registration, *client_);
  }
  activityLogger.log("{} cleared {} with empty peer address, will clear all ({}) registrations", *client_,
                     std::string_view{hopkit::services::vidcast}, clears.size());
  calls_.splice(std::next(calls_.begin()), clears);
}

}  // namespace peerlink
