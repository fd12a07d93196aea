/*
 * Splits each record into key and value bytes and hands both to the client's delegate with the
 * event type.
 */
#include "peerlinkdCore/SonarOffload/SonarClient.h"

#include "PeerFabric/DNSRecords/Names.h"

namespace peerlink {

bool SonarClient::isLabel(std::string_view name) { return !name.empty() && name.size() <= DNSRecords::longestLabel; }

void SonarClient::send(EventType type, const DNSRecords::DNSRecord& record) const {
  delegate_.call<&Delegate::handleEvent>(type, keyData(record), valueData(record));
}

void SonarClient::assistedDiscoveryStarted() const {
  // The value is present but empty, not missing.
  delegate_.call<&Delegate::handleEvent>(EventType::add, ByteString{}, std::optional{ByteString{}});
}

}  // namespace peerlink
