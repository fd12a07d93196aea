#pragma once

#include "peerlinkdCore/SonarOffload/SonarOffload.h"

namespace peerlink {

class NANDiscoveryEngine;

/// Carries a client's DNS-SD work over NAN. A browse becomes a subscribe, an advertise a publish and a resolve a
/// datapath, each with the configuration that a client process would send. The NAN service name is the service type,
/// as in "_ipp._tcp.local".
class WiFiAwareSonarOffload final : private SonarOffloadDiscoveryEngine, public SonarOffload {
 public:
  WiFiAwareSonarOffload(const std::shared_ptr<MsgportSession>& session, NANDiscoveryEngine& engine)
      : SonarOffload{session, *this}, engine_{engine}, userID_{session->userID()} {}

 private:
  std::shared_ptr<Handle> createBrowse(const DNSRecords::Identifier& service,
                                       const std::shared_ptr<SubscriberDelegate>& delegate) override;
  std::shared_ptr<AdvertiseHandle> createAdvertise(const DNSRecords::PTR& service,
                                                   const DNSRecords::TXT& advertisementInfo,
                                                   const DNSRecords::SRV& datapathInfo) override;
  std::shared_ptr<Handle> createDatapath(const DNSRecords::PTR& service, const hopkit::WiFiAwareDiscoveryResult& result,
                                         const std::shared_ptr<DatapathDelegate>& delegate) override;

  NANDiscoveryEngine& engine_;
  const std::uint32_t userID_;
};

}  // namespace peerlink
