#pragma once

#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/FennelDiscovery/FennelService.h"
#include "platform/msgport/Proxy.h"

namespace peerlink {

class WiFiInterface;

/// One client's connection to a service of a peer. All Fennel peers can reach each other, so there is nothing to
/// negotiate: the datapath is confirmed at once, and then follows the service's SRV record.
class FennelDatapathInitiator final : public FennelService {
 public:
  using Delegate = hopkit::WiFiAwareDatapathMsgportDelegate;

  FennelDatapathInitiator(FennelDriverRecords& driverRecords, const WiFiInterface& interface, const WiFiAddress& peer,
                          DNSRecords::SRV datapathInfo, const std::shared_ptr<Delegate>& delegate);

  const WiFiAddress& peer() const { return peer_; }
  void updated(const DNSRecords::SRV& datapathInfo);

 private:
  void didStart() override;
  void didStop() override;
  hopkit::WiFiAwarePublishDatapathServiceSpecificInfo serviceInfo() const;

  const WiFiInterface& interface_;
  const WiFiAddress peer_;
  DNSRecords::SRV datapathInfo_;
  platform::msgport::Proxy<Delegate> delegate_;
};

}  // namespace peerlink
