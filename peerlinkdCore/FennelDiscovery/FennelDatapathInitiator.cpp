#include "peerlinkdCore/FennelDiscovery/FennelDatapathInitiator.h"

#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/WiFiInterface/WiFiInterface.h"

namespace peerlink {

FennelDatapathInitiator::FennelDatapathInitiator(FennelDriverRecords& driverRecords, const WiFiInterface& interface,
                                                 const WiFiAddress& peer, DNSRecords::SRV datapathInfo,
                                                 const std::shared_ptr<Delegate>& delegate)
    : FennelService{driverRecords,
                    LogCategory::datapathInitiator,
                    fmt::format("FennelDatapathInitiator {} <To: {}>", datapathInfo.name, peer),
                    {}},
      interface_{interface},
      peer_{peer},
      datapathInfo_{std::move(datapathInfo)},
      delegate_{delegate} {}

void FennelDatapathInitiator::didStart() {
  delegate_.call<&Delegate::datapathStarted>(unassignedInstanceID, interface_.macAddress.get().macAddressObject(),
                                             interface_.interfaceIndex());
  logger.log("{} datapath established with {}%{}", *this, datapathInfo_.hostname, datapathInfo_.portNumber);
  delegate_.call<&Delegate::datapathConfirmed>(peer_.macAddressObject(), serviceInfo());
}

void FennelDatapathInitiator::updated(const DNSRecords::SRV& datapathInfo) {
  datapathInfo_ = datapathInfo;
  logger.log("{} updated datapath service info to {}%{}", *this, datapathInfo_.hostname, datapathInfo_.portNumber);
  delegate_.call<&Delegate::datapathUpdatedServiceSpecificInfo>(serviceInfo());
}

void FennelDatapathInitiator::didStop() {
  constexpr auto reason = hopkit::WiFiAwareTerminationReason::userRequested;
  logger.log("{} was terminated because {}", *this, reason);
  std::exchange(delegate_, {}).call<&Delegate::datapathTerminated>(reason);
}

hopkit::WiFiAwarePublishDatapathServiceSpecificInfo FennelDatapathInitiator::serviceInfo() const {
  return {.protocolType = clientProtocolType(datapathInfo_.name.identifier.protocolType),
          .servicePort = datapathInfo_.portNumber,
          .hostname = datapathInfo_.hostname};
}

}  // namespace peerlink
