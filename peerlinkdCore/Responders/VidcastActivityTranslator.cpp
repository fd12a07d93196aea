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

hopkit::FennelTrafficRegistrationConfiguration registrationFor(const WiFiAddress& target) {
  return {hopkit::services::vidcast, target.macAddressObject()};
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
    forgetEndedRegistrations();
    if (!changesNothing(call)) return forward(call);
    if (call.completion) call.completion(std::nullopt);
  }
}

/// The translator is not told when the link ends a registration.
void VidcastActivityTranslator::forgetEndedRegistrations() {
  std::erase_if(registered_, [this](const auto& registered) {
    return !coordinator_.isHeldBy(client_, registrationFor(registered.first));
  });
}

bool VidcastActivityTranslator::changesNothing(const Call& call) const {
  const auto registered = registered_.find(targetOf(call.registration));
  const bool isOn = registered != registered_.end();
  if (!call.wantsItOn() || !isOn) return call.wantsItOn() == isOn;
  return registered->first == infrastructureTarget || registered->second == call.registration.settings();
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
  const auto target = targetOf(call.registration);
  if (!error && call.wantsItOn()) registered_[target] = call.registration.settings();
  if (!error && !call.wantsItOn() && target == infrastructureTarget)
    notifyInvalidatedTrafficRegistration(call.registration, *client_);
  if (call.completion) call.completion(error);
  calls_.pop_front();
  advance();
}

/// The client hears that its peers have ended before it gets the answer to its call. They are cleared before its next
/// call, which may start one of them anew.
void VidcastActivityTranslator::clearAllPeers() {
  std::list<Call> clears;
  for (const auto& [target, settings] : registered_) {
    if (target == infrastructureTarget) continue;
    clears.push_back({.registration = registrationFor(target)});
    notifyInvalidatedTrafficRegistration(clears.back().registration, *client_);
  }
  activityLogger.log("{} cleared {} with empty peer address, will clear all ({}) registrations", *client_,
                     std::string_view{hopkit::services::vidcast}, clears.size());
  calls_.splice(std::next(calls_.begin()), clears);
}

}  // namespace peerlink
