#pragma once

#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "PeerFabric/NANService/NANSubscribeConfiguration.h"

namespace hopkit {
struct WiFiAwarePublishConfiguration;
struct WiFiAwarePublishDatapathSecurityConfiguration;
struct WiFiAwareSubscribeConfiguration;
}  // namespace hopkit

/// These functions check what a client asks for and turn it into a configuration for the driver. They throw
/// `WiFiError` with the code for the client.
namespace peerlink {

class NANLink;

NANServiceName serviceNameFromClient(std::string_view text);

/// Gives the usable ones of the keys and passphrases that a client names, for either end of a datapath. There is at
/// least one, because a client that asks for security must not get an open datapath. The key of a passphrase is yet to
/// be derived: it depends on the publisher's address.
std::vector<NANDatapath::SecurityConfiguration> securityFromClient(
    const hopkit::WiFiAwarePublishDatapathSecurityConfiguration& client, std::span<const NANCipherSuite> suites);

/// The engine fills in the instance ID, and a publish fills in its addresses when it starts.
NANSubscribe::Configuration configurationFromClient(const hopkit::WiFiAwareSubscribeConfiguration& request,
                                                    NANServiceName name, const NANLink& link);
NANPublish::Configuration configurationFromClient(
    const hopkit::WiFiAwarePublishConfiguration& request, NANServiceName name, const NANLink& link,
    const std::shared_ptr<InternetSharingAutomaticRequesterPolicy>& policy);

/// Tells whether the driver takes the instance name, text and blob of `info` in one request. Longer information would
/// be accepted from the client and never sent. A service that uses pairing sends its information sealed, together
/// with a proof of its identity, which leaves less room.
bool fitsIntoOneRequest(const NANGenericServiceProtocol& info, const NANLink& link, bool isSealed);

}  // namespace peerlink
