#pragma once

#include "PeerFabric/NANService/NANDatapathConfiguration.h"

namespace hopkit {
struct WiFiAwareDatapathConfiguration;
}

namespace peerlink {

class NANLink;
namespace NANSubscribe {
class Instance;
}

/// Checks a client's request for a datapath against the subscribe that found the publisher, chooses the key and the
/// local interface, and creates that interface if need be. The result has no instance ID yet. A refusal is thrown as a
/// `WiFiError` with the code for the client.
NANDatapath::Configuration configurationFromClient(
    const hopkit::WiFiAwareDatapathConfiguration& request, const NANServiceName& name,
    const NANSubscribe::Instance& subscribe, NANLink& link,
    const std::shared_ptr<InternetSharingAutomaticProviderPolicy>& policy);

}  // namespace peerlink
