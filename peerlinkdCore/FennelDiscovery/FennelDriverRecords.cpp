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
    if (isTransient(error) || isInterfaceMissing(error)) return std::nullopt;
    service.logRefusal(isWanted, error);
    return error;
  }
  return std::nullopt;
}

auto FennelDriverRecords::slotOf(const Record& record) -> Slot {
  const bool sharesKey = std::holds_alternative<DNSRecords::PTR>(record);
  return {keyData(record), sharesKey ? valueData(record) : std::nullopt};
}

}  // namespace peerlink
