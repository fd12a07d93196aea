#pragma once

#include <functional>
#include <memory>

#include "PeerFabric/DNSRecords/DNSRecords.h"

namespace hopkit {
struct WiFiAwareDatapathMsgportDelegate;
struct WiFiAwareDiscoveryResult;
struct WiFiAwareSubscriberMsgportDelegate;
}  // namespace hopkit

namespace peerlink {

/// What a link does for the offload of Sonar, the system's DNS-based service discovery (DNS-SD). Each call gives a
/// handle of the caller's own, or throws `WiFiError` and leaves nothing behind. Delegates are held weakly, and may be
/// called before the handle is given back.
class SonarOffloadDiscoveryEngine {
 public:
  /// Releasing a handle stops nothing. Once the service has ended, the handle's calls do nothing.
  struct Handle {
    virtual ~Handle() = default;
    virtual void stop() = 0;
    /// Tells whether the service that a datapath leads to has ended, and another one has its instance ID. Fennel ends
    /// such a datapath by itself.
    virtual bool isOutdated() const { return false; }
  };
  struct AdvertiseHandle : virtual Handle {
    /// Throws `WiFiError` if the link refuses the new record. The old one then stays.
    virtual void update(const DNSRecords::TXT& advertisementInfo) = 0;

    std::function<void()> refusedHandler;  ///< The link has refused the advertise later on, which has ended.
  };

  using SubscriberDelegate = hopkit::WiFiAwareSubscriberMsgportDelegate;
  using DatapathDelegate = hopkit::WiFiAwareDatapathMsgportDelegate;

  virtual std::shared_ptr<Handle> createBrowse(const DNSRecords::Identifier& service,
                                               const std::shared_ptr<SubscriberDelegate>& delegate) = 0;
  virtual std::shared_ptr<AdvertiseHandle> createAdvertise(const DNSRecords::PTR& service,
                                                           const DNSRecords::TXT& advertisementInfo,
                                                           const DNSRecords::SRV& datapathInfo) = 0;
  virtual std::shared_ptr<Handle> createDatapath(const DNSRecords::PTR& service,
                                                 const hopkit::WiFiAwareDiscoveryResult& result,
                                                 const std::shared_ptr<DatapathDelegate>& delegate) = 0;
  /// Announces the host's name. It never throws, and gives null on a link that carries no host names.
  virtual std::shared_ptr<Handle> startAdvertisingARPA(const DNSRecords::ARPA&) { return nullptr; }

 protected:
  ~SonarOffloadDiscoveryEngine() = default;
};

}  // namespace peerlink
