#pragma once

#include "PeerFabric/Pairing/AuthenticationMessage.h"
#include "PeerFabric/Pairing/PairedDevices.h"

namespace peerlink {

/// What one publish or subscribe needs for pairing, and the exchange in which two paired devices prove to each other
/// who they are and which OWE keys are theirs:
///
///     publisher                                        subscriber
///     authenticationToken             -- publish -->   generateAuthenticationRequest
///     generateAuthenticationResponse  <-- request --
///                                     -- response -->  verifyAuthenticationResponse
///
/// The first two steps also give the PMK, which counts once the peer has proved its identity. The steps keep no state,
/// run on the NAN queue and log why they fail. Addresses are NAN management addresses.
class LongTermPairingKeys {
 public:
  static constexpr bool isSecret = true;

  /// Our own publish or subscribe.
  struct LocalService {
    const OWEKeys& oweKeys;
    WiFiAddress address;
    const NANGenericServiceProtocol& serviceSpecificInfo;  ///< Its standard attributes reach the peer sealed.
  };

  struct Request {
    AuthenticationKeys responseKeys;  ///< The subscriber keeps these and the PMK until the response arrives.
    std::optional<NANPMK> pmk;
    NANGenericServiceProtocol message;
  };

  struct Response {
    std::optional<NANPMK> pmk;
    NANGenericServiceProtocol message;
    std::optional<NANGenericServiceProtocol> subscriberInfo;
  };

  PrivateIdentity myIdentity;
  /// Copies of these keys share the set.
  std::shared_ptr<PairedDevices> pairedDevices = std::make_shared<PairedDevices>();

  void setUpdatedPairedDevicesHandler(std::function<void()> handler) const {
    pairedDevices->updatedPairedDevicesHandler = std::move(handler);
  }

  ByteString authenticationToken(const OWEKeys& oweKeys, const WiFiAddress& ownAddress) const;

  /// `publisherInfo` is what the publish announces, with its token and its OWE public key.
  std::optional<Request> generateAuthenticationRequest(const WiFiAddress& publisher,
                                                       const NANGenericServiceProtocol& publisherInfo,
                                                       const LocalService& subscribe) const;

  std::optional<Response> generateAuthenticationResponse(const WiFiAddress& subscriber,
                                                         const NANGenericServiceProtocol& request,
                                                         const LocalService& publish) const;

  /// Gives the publisher's information, which may be empty, or none unless the response comes from the device that the
  /// request was meant for.
  static std::optional<NANGenericServiceProtocol> verifyAuthenticationResponse(
      const NANGenericServiceProtocol& response, const AuthenticationKeys& responseKeys, const OWEKeys& oweKeys);
};

}  // namespace peerlink
