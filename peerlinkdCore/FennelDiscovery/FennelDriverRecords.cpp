#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "peerlinkdCore/FennelDiscovery/FennelService.h"

namespace peerlink {

FennelDriverRecords::FennelDriverRecords(FennelWiFiDriver& driver)
    : held_{[&driver](const Slot&, const Record& record, bool isWanted) {
              driver.sendServiceRequest(isWanted, keyData(record), valueData(record));
            },
            [](const Slot&, FennelService* service, const WiFiError& error) { service->recordWasRefused(error); }} {}

/// A busy driver is asked again, and a missing interface gets all records when it is back.
auto FennelDriverRecords::change(FennelService& service, const Record& record, bool isWanted)
    -> std::optional<WiFiError> {
  try {
    isWanted ? held_.want(slotOf(record), &service, record) : held_.release(slotOf(record), &service, record);
  } catch (const WiFiError& error) {
    const bool isDelay = isTransient(error) || isInterfaceMissing(error);
    const bool isLogged = std::holds_alternative<DNSRecords::ARPA>(record) && error.is(PeerlinkError::invalidRequest);
    if (!isDelay || isLogged) service.logRefusal(isWanted, error);
    if (!isDelay) return error;
  }
  return std::nullopt;
}

void FennelDriverRecords::restore() {
  held_.driverForgot();
  held_.restore();
}

auto FennelDriverRecords::slotOf(const Record& record) -> Slot {
  const bool sharesKey = std::holds_alternative<DNSRecords::PTR>(record);
  return {keyData(record), sharesKey ? valueData(record) : std::nullopt};
}

}  // namespace peerlink
