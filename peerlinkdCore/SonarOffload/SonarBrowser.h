#pragma once

#include <functional>
#include <map>

#include "PeerFabric/Addresses/NANPeerServiceIdentifier.h"
#include "frameworks/hopkit/WiFiAwareMsgport.h"
#include "peerlinkdCore/SonarOffload/AssistedDiscoveryOffloadDelegate.h"
#include "peerlinkdCore/SonarOffload/SonarClient.h"

namespace peerlink {

/// Turns the results of one browse into PTR and TXT records for the client, and remembers them for its resolves.
///
/// Several publishers may offer one instance: machines of the same name, or a machine whose service was started again
/// before its former publish has aged out. The client has the instance until the last of them is lost.
class SonarBrowser final : public hopkit::WiFiAwareSubscriberMsgportDelegate, public AssistedDiscoveryOffloadDelegate {
 public:
  using Result = hopkit::WiFiAwareDiscoveryResult;
  using ResultPointer = std::shared_ptr<const Result>;

  SonarBrowser(DNSRecords::Identifier service, SonarClient client)
      : delegate{std::move(client)}, service_{std::move(service)} {}

  bool hasFound(const DNSRecords::PTR& instance) const { return instances_.contains(instance); }
  /// Sends the TXT record of an instance, unless the client has it.
  void provideTXTRecord(const DNSRecords::PTR& instance);
  /// Gives the newest result for an instance, or null. The machine in use comes before its namesakes.
  ResultPointer discoveryResult(const DNSRecords::PTR& instance) const;
  /// Lets the other machines that offer an instance come first, because this one could not be reached or has gone.
  void preferOthers(const DNSRecords::PTR& instance, const hopkit::WiFiMACAddress& unreachable);
  void removeAllInstances();

  void subscribeReceivedDiscoveryResult(const Result& result) override;
  void subscribeLostDiscoveryResult(std::uint8_t publishID, const hopkit::WiFiMACAddress& publisher) override;
  void subscribeTerminated(hopkit::WiFiAwareTerminationReason) override { removeAllInstances(); }

  void assistedDiscoveryStarted() override { delegate.assistedDiscoveryStarted(); }
  void receivedAssistedDiscoveryResult(const Result& result) override;

  SonarClient delegate;
  /// It is called for each new publish of an instance, and for a lost one if others remain.
  std::function<void(const DNSRecords::PTR&, const hopkit::WiFiMACAddress& machine)> changeHandler;
  /// Gives the machine to which the client has resolved an instance, or null.
  std::function<const hopkit::WiFiMACAddress*(const DNSRecords::PTR&)> machineInUse;

 private:
  struct Instance {
    /// One for each publisher, the newest last and those of unreachable machines first. It is never empty.
    std::vector<std::shared_ptr<Result>> results;
    std::optional<ByteString> txtRecordData;  ///< The client has this record.
  };

  std::optional<DNSRecords::PTR> instanceOf(const Result& result) const;
  void removeResult(const DNSRecords::PTR& name, const NANPeerServiceIdentifier& publisher);
  void removeTXTRecord(const DNSRecords::PTR& name, Instance& instance) const;

  const DNSRecords::Identifier service_;
  std::map<DNSRecords::PTR, Instance> instances_;
  // A loss names only the publisher, so this table holds the same instances by their publishers.
  std::map<NANPeerServiceIdentifier, DNSRecords::PTR> instanceOfPublisher_;
};

}  // namespace peerlink
