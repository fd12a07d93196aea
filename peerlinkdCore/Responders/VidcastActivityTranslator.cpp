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
  forgetEndedTargets();
  Call call{std::move(registration), isActive};
  call.completions.push_back(std::move(completion));
  enqueue(std::move(call));
}

/// The translator is not told when the link ends a registration, so the records of such peers would pile up.
void VidcastActivityTranslator::forgetEndedTargets() {
  std::erase_if(targets_, [this](const auto& entry) {
    const auto& [address, target] = entry;
    return target.calls.empty() &&
           !coordinator_.heldOptions({hopkit::services::vidcast, address.macAddressObject()}, client_);
  });
}

void VidcastActivityTranslator::enqueue(Call call) {
  const auto address = targetOf(call.registration);
  auto& calls = targets_[address].calls;
  if (!calls.empty() && calls.back().isActive == call.isActive &&
      calls.back().registration.hasSimilarOptionsTo(call.registration)) {
    std::ranges::move(call.completions, std::back_inserter(calls.back().completions));
    return;
  }
  calls.push_back(std::move(call));
  if (calls.size() == 1) advance(address);
}

/// Answers the target's calls up to the first that the coordinator must see.
void VidcastActivityTranslator::advance(const WiFiAddress& address) {
  auto& target = targets_.at(address);
  for (; !target.calls.empty(); target.calls.pop_front()) {
    const auto& call = target.calls.front();
    if (!changesNothing(target, call)) return forward(call);
    for (const auto& completion : call.completions) completion(std::nullopt);
  }
  if (!target.registeredOptions) targets_.erase(address);
}

/// The link may have ended the registration, and another client may have changed its options, so the record is held
/// against the coordinator's state.
bool VidcastActivityTranslator::changesNothing(Target& target, const Call& call) const {
  const auto optionsOfLink = coordinator_.heldOptions(call.registration, client_);
  if (!optionsOfLink) target.registeredOptions.reset();
  if (!call.wantsItOn() || !optionsOfLink) return call.wantsItOn() == optionsOfLink.has_value();
  if (call.registration.options == optionsOfLink) target.registeredOptions = optionsOfLink;
  return targetOf(call.registration) == infrastructureTarget || call.registration.options == target.registeredOptions;
}

void VidcastActivityTranslator::forward(const Call& call) {
  const auto address = targetOf(call.registration);
  // The coordinator may answer before it returns, so the answer is taken up in a later turn of the queue.
  auto answered = [self = weak_from_this(), address](const std::optional<platform::ErrorObject>& error) {
    p2pMain().async(weakly(self, [address, error](auto& translator) { translator.finish(address, error); }));
  };
  if (call.wantsItOn()) return coordinator_.updateTrafficRegistration(call.registration, client_, answered);

  if (call.isUnrequested) notifyInvalidatedTrafficRegistration(call.registration, *client_);
  coordinator_.clearTrafficRegistration(call.registration, client_, answered);
  if (address == infrastructureTarget && !call.isActive) clearAllPeers();
}

void VidcastActivityTranslator::finish(const WiFiAddress& address, const std::optional<platform::ErrorObject>& error) {
  auto& target = targets_.at(address);
  const auto call = std::move(target.calls.front());
  target.calls.pop_front();
  if (!error && call.wantsItOn()) target.registeredOptions = call.registration.options;
  if (!error && !call.wantsItOn()) {
    target.registeredOptions.reset();
    if (address == infrastructureTarget) notifyInvalidatedTrafficRegistration(call.registration, *client_);
  }
  for (const auto& completion : call.completions) completion(error);
  advance(address);
}

/// A peer whose start is still running is cleared when that has been answered.
void VidcastActivityTranslator::clearAllPeers() {
  std::vector<WiFiAddress> peers;
  for (const auto& [address, target] : targets_) {
    if (address != infrastructureTarget) peers.push_back(address);
  }
  activityLogger.log("{} cleared {} with empty peer address, will clear all ({}) registrations", *client_,
                     std::string_view{hopkit::services::vidcast}, peers.size());
  for (const auto& peer : peers)
    enqueue({.registration = {hopkit::services::vidcast, peer.macAddressObject()}, .isUnrequested = true});
}

}  // namespace peerlink
