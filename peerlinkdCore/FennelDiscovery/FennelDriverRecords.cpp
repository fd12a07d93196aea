#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"

namespace peerlink {
namespace {

constexpr auto recordLogger = loggerFor(LogCategory::discoveryEngine);

void toleratingBusyDriver(std::invocable auto change) {
  try {
    change();
  } catch (const WiFiError& error) {
    if (!isTransient(error)) throw;
  }
}

}  // namespace

void FennelDriverRecords::add(Service service, const Record& record) {
  toleratingBusyDriver([&] { held_.want(slotOf(record), service, record); });
}

void FennelDriverRecords::remove(Service service, const Record& record) {
  toleratingBusyDriver([&] { held_.release(slotOf(record), service, record); });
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

auto FennelDriverRecords::restore() -> std::vector<Service> {
  std::vector<Service> refused;
  held_.driverForgot();
  held_.restore([&](const Slot& slot, Service service, const WiFiError& error) {
    if (isTransient(error)) return;
    recordLogger.logInfo("The record {} was not registered again because {}", textOf(slot), error);
    refused.push_back(service);
  });
  return refused;
}

auto FennelDriverRecords::slotOf(const Record& record) -> Slot {
  const bool sharesKey = std::holds_alternative<DNSRecords::PTR>(record);
  return {keyData(record), sharesKey ? valueData(record) : std::nullopt};
}

/// An interface that is missing is no failure, because all records are sent again when it is back.
void FennelDriverRecords::tellDriver(const Record& record, bool isWanted) {
  const auto value = valueData(record);
  try {
    driver_.sendServiceRequest(isWanted, keyData(record), value);
  } catch (const WiFiError& error) {
    if (isInterfaceMissing(error)) return;
    if (error.is(PeerlinkError::invalidRequest) && !std::holds_alternative<DNSRecords::ARPA>(record)) return;
    throw;
  }
}

}  // namespace peerlink
