/*
 * Decodes each request into a DNS record and routes it to a browse, a resolve or an advertise.
 * Start and stop choose by the same test, so a stop must have the same shape as its start to reach
 * the matching call.
 */
#include "peerlinkdCore/SonarOffload/SonarOffload.h"

#include "PeerFabric/Errors/WiFiError.h"

namespace peerlink {

SonarOffload::SonarOffload(const std::shared_ptr<MsgportSession>& session, SonarOffloadDiscoveryEngine& engine)
    : MsgportResponder{session},
      delegate_{session->remoteObjectProxy<SonarClient::Delegate>()},
      offloadedServices_{engine, delegate_} {}

void SonarOffload::startServiceDiscovery(const Configuration& configuration, Reply<PeerlinkError> reply) {
  if (const auto record = decodeRecord(configuration)) {
    // The missing value is tested first, so a question counts as a browse even if `isResolve` is
    // set.
    if (!configuration.serviceValue) {
      offloadedServices_.startBrowse(*record);
      didStartBrowse(*record);
    } else if (configuration.isResolve) {
      offloadedServices_.startResolve(*record);
    } else {
      offloadedServices_.startAdvertise(*record);
    }
  }
  // The answer is success even if the request could not be decoded. Such a request is logged and
  // dropped.
  reply(PeerlinkError::success);
}

void SonarOffload::stopServiceDiscovery(const Configuration& configuration, Reply<PeerlinkError> reply) {
  if (const auto record = decodeRecord(configuration)) {
    if (!configuration.serviceValue) {
      offloadedServices_.stopBrowse(*record);
    } else if (configuration.isResolve) {
      offloadedServices_.stopResolve(*record);
    } else {
      offloadedServices_.stopAdvertise(*record);
    }
  }
  reply(PeerlinkError::success);
}

std::optional<DNSRecords::DNSRecord> SonarOffload::decodeRecord(const Configuration& configuration) const {
  session()->queue().assertCurrent();
  const auto& value = configuration.serviceValue;
  try {
    return DNSRecords::decode(configuration.serviceKey, value);
  } catch (const WiFiError& error) {
    dnsLogger.logError("Failed to parse DNS record from key: {}{} because {}", hexString(configuration.serviceKey),
                       value ? " value: " + hexString(*value) : "", error);
    return std::nullopt;
  }
}

}  // namespace peerlink
