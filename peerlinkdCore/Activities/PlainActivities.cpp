#include "peerlinkdCore/Activities/PlainActivities.h"

#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/Components/NANActivities.h"

namespace peerlink {

LinkOperation<FennelActivityControls> SuspensionActivity::fennelOperation(bool isOn) {
  return {.run = isOn ? &FennelActivityControls::suspend : &FennelActivityControls::resume,
          .done = isOn ? "suspended P2P activity" : "resumed P2P activity",
          .attempt = isOn ? "suspend P2P activity" : "resume P2P activity",
          .failureLevel = platform::LogLevel::normal};
}

std::string ReservationActivity::description() const {
  return fmt::format("traffic registrations reservation for {}", configuration);
}

LinkOperation<FennelActivityControls> ReservationActivity::fennelOperation(bool isOn) {
  const auto call = isOn ? &FennelActivityControls::reserveTrafficRegistrations
                         : &FennelActivityControls::unreserveTrafficRegistrations;
  return {.run = [call, reservation = configuration](FennelActivityControls& fennel) { (fennel.*call)(reservation); },
          .done = fmt::format("{} traffic registrations for {}", isOn ? "reserved" : "unreserved", key().service),
          .attempt = fmt::format("{} traffic registrations for {}", isOn ? "reserve" : "unreserve", key().service)};
}

std::string TransactionActivity::description() const { return "transaction " + hopkit::description(key().transaction); }

LinkOperation<FennelActivityControls> TransactionActivity::fennelOperation(bool isOn) {
  const auto call = isOn ? &FennelActivityControls::beginTransaction : &FennelActivityControls::endTransaction;
  return {.run = [call, type = key().transaction](FennelActivityControls& fennel) { (fennel.*call)(type); },
          .done = doneText(isOn, "Fennel"),
          .attempt = attemptText(isOn),
          .mayBeRefused = true};
}

std::optional<LinkOperation<NANActivities>> TransactionActivity::nanOperation(bool isOn) {
  if (key().transaction != hopkit::PeerlinkSPITransactionType::infraRelayMACAddressInUse) return std::nullopt;
  const auto call = isOn ? &NANActivities::activateTransaction : &NANActivities::deactivateTransaction;
  return LinkOperation<NANActivities>{
      .run = [call, type = key().transaction](NANActivities& nan) { (nan.*call)(type); },
      .done = doneText(isOn, "NAN"),
      .attempt = attemptText(isOn)};
}

std::string TransactionActivity::doneText(bool isOn, std::string_view link) const {
  return fmt::format("{} transaction for {}: {}", isOn ? "activated" : "deactivated", link,
                     hopkit::description(key().transaction));
}

std::string TransactionActivity::attemptText(bool isOn) const {
  return fmt::format("{} {}", isOn ? "activate" : "deactivate", description());
}

}  // namespace peerlink
