#include "peerlinkdCore/FennelDiscovery/FennelDriverRecords.h"

#include "PeerFabric/Driver/FennelWiFiDriver.h"
#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "platform/errors/ErrorNumber.h"

namespace peerlink {

void FennelDriverRecords::add(const Record& record) {
  auto& entry = entries_.try_emplace(bytesOf(record), record).first->second;
  if (++entry.users == 1) resend(record);
}

void FennelDriverRecords::remove(const Record& record) {
  const auto entry = entries_.find(bytesOf(record));
  if (entry == entries_.end() || --entry->second.users > 0) return;
  entries_.erase(entry);
  send(record, HoldChange::withdraw);
}

void FennelDriverRecords::addAll(std::span<const Record> records) {
  std::size_t added = 0;
  try {
    while (added < records.size()) add(records[added++]);
  } catch (const WiFiError&) {
    for (const auto& record : records.first(added)) {
      try {
        remove(record);
      } catch (const WiFiError& error) {
        loggerFor(LogCategory::discoveryEngine).logInfo("Failed to withdraw a partial registration because {}", error);
      }
    }
    throw;
  }
}

void FennelDriverRecords::send(const Record& record, HoldChange change) {
  const auto [key, value] = bytesOf(record);
  try {
    requests_.send("of the record " + hexString(key) + hexString(value.value_or(ByteString{})), change, [=, this] {
      tellDriver(/*isAdding=*/change != HoldChange::withdraw, record);
      if (change == HoldChange::withdraw) resendRivalOf(record);
    });
  } catch (const WiFiError& error) {
    if (!isTransient(error)) throw;
  }
}

/// An interface that is missing is no failure, because all records are sent again when it is back.
void FennelDriverRecords::tellDriver(bool isAdding, const Record& record) {
  const auto [key, value] = bytesOf(record);
  try {
    driver_.sendServiceRequest(isAdding, key, value);
  } catch (const WiFiError& error) {
    if (error.is(Morvane80211Status{platform::errors::deviceNotConfigured})) return;
    if (error.is(PeerlinkError::invalidRequest) && !std::holds_alternative<DNSRecords::ARPA>(record)) return;
    throw;
  }
}

/// The question and the PTR records of a service type share their key. Under any other key the driver has room for one
/// value, so a withdrawal may have hit the record of another client that advertises the same instance.
void FennelDriverRecords::resendRivalOf(const Record& withdrawn) {
  if (std::holds_alternative<DNSRecords::Identifier>(withdrawn) || std::holds_alternative<DNSRecords::PTR>(withdrawn)) {
    return;
  }
  const auto key = keyData(withdrawn);
  const auto rival = entries_.lower_bound({key, std::nullopt});
  if (rival != entries_.end() && rival->first.first == key) resend(rival->second.record);
}

}  // namespace peerlink
