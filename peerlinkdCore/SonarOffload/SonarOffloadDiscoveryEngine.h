#pragma once

#include <memory>

#include "PeerFabric/DNSRecords/DNSRecords.h"

namespace hopkit {
struct WiFiAwareDatapathMsgportDelegate;
struct WiFiAwareDiscoveryResult;
struct WiFiAwareSubscriberMsgportDelegate;
}  // namespace hopkit

namespace peerlink {

/// What a link does for the offload of Sonar, the system's DNS-based service discovery (DNS-SD). Each call gives a
/// handle of the caller's own. Delegates are held weakly, and may be called before the handle is given back.
///
/// Browses and advertises last until they are stopped. The client never learns of a refusal and would not ask again, so
/// the link itself repeats what its driver refuses.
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
    /// The old record stays on the air until the driver takes the new one.
    virtual void update(const DNSRecords::TXT& advertisementInfo) = 0;
  };

  using SubscriberDelegate = hopkit::WiFiAwareSubscriberMsgportDelegate;
  using DatapathDelegate = hopkit::WiFiAwareDatapathMsgportDelegate;

  virtual std::shared_ptr<Handle> createBrowse(const DNSRecords::Identifier& service,
                                               const std::shared_ptr<SubscriberDelegate>& delegate) = 0;
  virtual std::shared_ptr<AdvertiseHandle> createAdvertise(const DNSRecords::PTR& service,
                                                           const DNSRecords::TXT& advertisementInfo,
                                                           const DNSRecords::SRV& datapathInfo) = 0;
  /// Throws `WiFiError` and leaves nothing behind if the link refuses.
  virtual std::shared_ptr<Handle> createDatapath(const DNSRecords::PTR& service,
                                                 const hopkit::WiFiAwareDiscoveryResult& result,
                                                 const std::shared_ptr<DatapathDelegate>& delegate) = 0;
  /// Announces the host's name. It never throws, and gives null on a link that carries no host names.
  virtual std::shared_ptr<Handle> startAdvertisingARPA(const DNSRecords::ARPA&) { return nullptr; }

 protected:
  ~SonarOffloadDiscoveryEngine() = default;
};

}  // namespace peerlink
