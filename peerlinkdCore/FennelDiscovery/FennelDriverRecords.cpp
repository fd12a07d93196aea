#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"

namespace peerlink {
namespace {

constexpr auto recordLogger = loggerFor(LogCategory::discoveryEngine);

/// A busy driver is asked again, and a missing interface gets all records when it is back.
void toleratingDelay(const DNSRecords::DNSRecord& record, std::invocable auto change) {
  try {
    change();
  } catch (const WiFiError& error) {
    const bool mustBeLogged =
        std::holds_alternative<DNSRecords::ARPA>(record) && error.is(PeerlinkError::invalidRequest);
    if (mustBeLogged || !(isTransient(error) || isInterfaceMissing(error))) throw;
  }
}

}  // namespace

FennelDriverRecords::FennelDriverRecords(FennelWiFiDriver& driver, std::function<void(Service)> refused)
    : held_{[&driver](const Slot&, const Record& record, bool isWanted) {
              driver.sendServiceRequest(isWanted, keyData(record), valueData(record));
            },
            [refused = std::move(refused)](const Slot&, Service service, const WiFiError&) { refused(service); }} {}

void FennelDriverRecords::add(Service service, const Record& record) {
  toleratingDelay(record, [&] { held_.want(slotOf(record), service, record); });
}

void FennelDriverRecords::remove(Service service, const Record& record) {
  toleratingDelay(record, [&] { held_.release(slotOf(record), service, record); });
}

void FennelDriverRecords::addAll(Service service, std::span<const Record> records) {
  std::size_t added = 0;
  try {
    while (added < records.size()) add(service, records[added++]);
  } catch (const WiFiError&) {
    for (const auto& record : records.first(added)) {
      try {
        remove(service, record);
      } catch (const WiFiError& error) {
        recordLogger.logInfo("Failed to withdraw a partial registration because {}", error);
      }
    }
    throw;
  }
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
