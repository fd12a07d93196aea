#include "peerlinkdCore/Activities/PlainActivities.h"

#include "peerlinkdCore/Components/FennelActivityControls.h"
#include "peerlinkdCore/Components/NANActivities.h"

namespace peerlink {

LinkOperation SuspensionActivity::linkOperation(bool isOn) {
  return {.run = isOn ? &FennelActivityControls::suspend : &FennelActivityControls::resume,
          .done = isOn ? "suspended P2P activity" : "resumed P2P activity",
          .attempt = isOn ? "suspend P2P activity" : "resume P2P activity",
          .failureLevel = platform::LogLevel::normal};
}

std::string ReservationActivity::description() const {
  return fmt::format("traffic registrations reservation for {}", configuration);
}

LinkOperation ReservationActivity::linkOperation(bool isOn) {
  const auto call = isOn ? &FennelActivityControls::reserveTrafficRegistrations
                         : &FennelActivityControls::unreserveTrafficRegistrations;
  return {.run = [call, reservation = configuration](FennelActivityControls& fennel) { (fennel.*call)(reservation); },
          .done = fmt::format("{} traffic registrations for {}", isOn ? "reserved" : "unreserved", key().service),
          .attempt = fmt::format("{} traffic registrations for {}", isOn ? "reserve" : "unreserve", key().service)};
}

std::string TransactionActivity::description() const { return "transaction " + hopkit::description(key().transaction); }

LinkOperation TransactionActivity::linkOperation(bool isOn) {
  const auto type = key().transaction;
  const auto operation = [&](std::string_view link, auto run) {
    return LinkOperation{.run = std::move(run),
                         .done = fmt::format("{} transaction for {}: {}", isOn ? "activated" : "deactivated", link,
                                             hopkit::description(type)),
                         .attempt = fmt::format("{} {}", isOn ? "activate" : "deactivate", description())};
  };
  if (type == hopkit::PeerlinkSPITransactionType::infraRelayMACAddressInUse)
    return operation("NAN", [isOn](NANActivities& nan) { nan.setDataAddressInUse(isOn); });
  const auto call = isOn ? &FennelActivityControls::beginTransaction : &FennelActivityControls::endTransaction;
  return operation("Fennel", [=](FennelActivityControls& fennel) { (fennel.*call)(type); });
}

}  // namespace peerlink
