#pragma once

#include <functional>

#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/SonarOffload/SonarClient.h"

namespace peerlink {

/// Turns the datapath to one service instance into SRV and AAAA records for the client. The client has the records for
/// as long as the datapath is up.
class SonarResolver final : public hopkit::WiFiAwareDatapathMsgportDelegate {
 public:
  using ServiceInfo = hopkit::WiFiAwarePublishDatapathServiceSpecificInfo;

  SonarResolver(DNSRecords::PTR service, SonarClient client)
      : delegate{std::move(client)}, service_{std::move(service)} {}

  const std::optional<DNSRecords::SRV>& srv() const { return srv_; }
  const std::optional<DNSRecords::AAAA>& aaaa() const { return aaaa_; }
  /// Both send the record again if it is known.
  void provideSRVRecord() const;
  void provideAAAARecord() const;
  void withdrawRecords();

  void datapathConfirmed(const hopkit::WiFiMACAddress& peerDataAddress,
                         const std::optional<ServiceInfo>& info) override;
  void datapathUpdatedServiceSpecificInfo(const ServiceInfo& info) override;
  void datapathFailedToStart(PeerlinkError) override { end(); }
  void datapathTerminated(hopkit::WiFiAwareTerminationReason) override;

  SonarClient delegate;
  std::function<void()> terminationHandler;  ///< It is called at most once.
  /// Tells whether another service needs the address record, which the client then keeps.
  std::function<bool(const DNSRecords::AAAA&)> isNeededElsewhere;
  /// Tells whether the client has this host name as its own or as that of another machine. It would take the address of
  /// one for that of the other, so the service then gets a host name made from its address.
  std::function<bool(const DNSRecords::CaselessName& hostname)> belongsToAnotherMachine;

 private:
  void replaceRecords(const ServiceInfo& info);
  void removeAAAARecord();
  void end();

  const DNSRecords::PTR service_;
  IPv6Address peerAddress_;  // It is known from the confirmation on.
  std::optional<DNSRecords::SRV> srv_;
  std::optional<DNSRecords::AAAA> aaaa_;
};

}  // namespace peerlink
