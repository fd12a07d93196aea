/*
 * Keeps the records that a client holds for one service in step with the service's datapath.
 * Confirmation stores the peer's address, and any service info then goes through replaceRecords,
 * which withdraws the old SRV record and derives the new pair. Termination withdraws both records
 * and afterwards runs the termination handler.
 */
#include "peerlinkdCore/SonarOffload/SonarResolver.h"

namespace peerlink {

void SonarResolver::provideSRVRecord() const {
  if (srv_) delegate.add(*srv_);
}

void SonarResolver::provideAAAARecord() const {
  if (!aaaa_) return;
  dnsLogger.logInfo("Providing AAAA record for {}", service_);
  delegate.add(*aaaa_);
}

/// A NAN datapath is confirmed a second time when a reset has changed the peer's address.
void SonarResolver::datapathConfirmed(const hopkit::WiFiMACAddress& peerDataAddress,
                                      const std::optional<ServiceInfo>& info) {
  // The address comes first because replaceRecords copies it into the AAAA record and may make a
  // host name from it.
  peerAddress_ = {peerDataAddress.ipv6LinkLocalAddress};
  if (info) replaceRecords(*info);
}

void SonarResolver::datapathUpdatedServiceSpecificInfo(const ServiceInfo& info) { replaceRecords(info); }

void SonarResolver::replaceRecords(const ServiceInfo& info) {
  if (const auto old = std::exchange(srv_, std::nullopt)) {
    dnsLogger.logInfo("Removing SRV record for {} {}:{}", service_, old->hostname, old->portNumber);
    delegate.remove(*old);
  }
  if (!info.hostname) return;
  if (!SonarClient::isLabel(*info.hostname)) {
    return dnsLogger.logError("Ignoring the SRV record of {} because its host name is empty or too long", service_);
  }
  const bool isTaken = belongsToAnotherMachine && belongsToAnotherMachine(*info.hostname);
  const auto hostname = isTaken ? SonarClient::hostNameFor(peerAddress_) : *info.hostname;
  dnsLogger.logInfo("Providing SRV record for {} {}:{}", service_, hostname, info.servicePort);
  srv_ = DNSRecords::SRV{service_, info.servicePort, hostname};
  provideSRVRecord();

  const DNSRecords::AAAA address{hostname, peerAddress_, service_.identifier.version};
  // An equal address record is not sent again: if only the port changes, the client gets a new SRV
  // record and keeps its AAAA record.
  if (aaaa_ == address) return;
  removeAAAARecord();
  aaaa_ = address;
  provideAAAARecord();
}

void SonarResolver::datapathTerminated(hopkit::WiFiAwareTerminationReason) {
  withdrawRecords();
  end();
}

void SonarResolver::withdrawRecords() {
  if (const auto old = std::exchange(srv_, std::nullopt)) {
    dnsLogger.logInfo("Removing SRV for {} {}:{}", service_, old->hostname, old->portNumber);
    delegate.remove(*old);
  }
  removeAAAARecord();
}

void SonarResolver::removeAAAARecord() {
  // The member is emptied before isNeededElsewhere is asked, because SonarResolves answers from
  // the aaaa() of the resolvers in its table, which can include this one. Otherwise the record
  // would count as needed by itself.
  const auto old = std::exchange(aaaa_, std::nullopt);
  if (!old || (isNeededElsewhere && isNeededElsewhere(*old))) return;
  dnsLogger.logInfo("Removing AAAA for {}", service_);
  delegate.remove(*old);
}

void SonarResolver::end() {
  if (const auto handler = std::exchange(terminationHandler, {})) handler();
}

}  // namespace peerlink
