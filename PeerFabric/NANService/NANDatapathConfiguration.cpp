#include "PeerFabric/NANService/NANDatapathConfiguration.h"

namespace peerlink::NANDatapath {

Configuration Configuration::make(Configuration request, const InitiatorInfo& info) {
  request.serviceSpecificInfo = {
      .port = info.port,
      .transportProtocol = info.transportProtocol,
      .serviceName = info.hostName ? NANServiceName::validate(*info.hostName) : std::nullopt,
      .vendorAttribute =
          NANCustomAttributes{.datapathSubscribeID = request.initiatorSubscribeID, .publicKey = info.publicKey},
  };
  return request;
}

}  // namespace peerlink::NANDatapath
