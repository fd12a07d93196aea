#pragma once

#include "PeerFabric/Fennel/FennelPeer.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/FennelDiscovery/FennelService.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

/// One client's browse for a service type. It reports to its delegate as a NAN subscribe would.
class FennelBrowse final : public FennelService {
 public:
  using Delegate = hopkit::WiFiAwareSubscriberMsgportDelegate;
  using Advertisement = FennelPeer::AdvertisedService;

  FennelBrowse(FennelDriverRecords& driverRecords, const DNSRecords::Identifier& service,
               const std::shared_ptr<Delegate>& delegate);

  void found(const Advertisement& advertisement, const FennelPeer& peer) const;
  void lost(const Advertisement& advertisement, const WiFiAddress& peer) const;
  /// These two reach only a delegate that is also an `AssistedDiscoveryOffloadDelegate`.
  void changedTXTRecord(const Advertisement& advertisement, const FennelPeer& peer) const;
  void assistedDiscoveryStarted() const;

 private:
  void didStart() override;
  void logRefusal(bool isWanted, const WiFiError& error) const override;
  void didStop() override;
  hopkit::WiFiAwareDiscoveryResult resultOf(const Advertisement& advertisement, const FennelPeer& peer) const;

  const DNSRecords::Identifier service_;
  platform::msgport::Proxy<Delegate> delegate_;
};

}  // namespace peerlink
