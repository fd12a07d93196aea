/*
 * Carries out the exchange by which two paired devices recognize each other. The subscriber finds
 * the publisher by its authentication token and makes a request; the publisher opens it, finds and
 * verifies the subscriber and makes the response; the subscriber verifies that with the response
 * keys from its own request. Each side derives the same keys from both public keys, both addresses
 * and the shared secret, so no symmetric key is sent. The pairwise master key comes from the same
 * shared secret.
 */
#include "PeerFabric/Pairing/LongTermPairingKeys.h"

#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

/// The public values of one side, which the keys of an exchange are bound to.
struct Party {
  // Both members are references, often to temporaries, so a Party must not outlive the call it is
  // made for.
  const P256PublicKey& key;
  const WiFiAddress& address;
};

// The subscriber goes first in both the key material and the salt, whichever side calls. If each
// side put itself first, the two would derive different keys and no message would open.
std::optional<AuthenticationKeys::Pair> exchangeKeys(const Party& subscriber, const Party& publisher,
                                                     ByteView sharedSecret,
                                                     const std::optional<PublicIdentity>& pairedPublishDevice) {
  return AuthenticationKeys::derive(
      concatenatedSecret({subscriber.key.raw(), publisher.key.raw(), sharedSecret}).bytes(),
      encode(subscriber.address, publisher.address), pairedPublishDevice);
}

/// Makes a function that logs the reason for a failure of `step` and gives none.
auto failureOf(std::string_view step) {
  // Keeps the view and not the text, so `step` has to outlive the function, as a literal does. The
  // nullopt converts to the optional of each caller.
  return [step](std::string_view reason) {
    pairingLogger.logError("Authentication {} failed because {}", step, reason);
    return std::nullopt;
  };
}

}  // namespace

// The subscriber computes this token again from its copy of our identity and from the key and
// address it sees, so both arguments must be the ones that the publisher uses on the air.
ByteString LongTermPairingKeys::authenticationToken(const OWEKeys& oweKeys, const WiFiAddress& ownAddress) const {
  return copyOf(myIdentity.identity.authenticationToken(oweKeys.publicKey(), ownAddress).bytes());
}

auto LongTermPairingKeys::generateAuthenticationRequest(const WiFiAddress& publisher,
                                                        const NANGenericServiceProtocol& publisherInfo,
                                                        const LocalService& subscribe) const -> std::optional<Request> {
  const auto fail = failureOf("request generation");
  const auto& token = publisherInfo.customAttributes().publisherAuthenticationToken;
  const auto& publisherKey = publisherInfo.customAttributes().publicKey;
  if (!token || !publisherKey) return fail("no authentication token found");

  // The token does not name its device. It is computed anew for each candidate, with the
  // publisher's key and address, until one equals the received token. A candidate whose
  // computation fails gives none and does not match.
  const auto device = pairedDevices->firstPairedDevice([&](const PublicIdentity& candidate) {
    return unlessCryptoFails([&] { return candidate.identity.authenticationToken(*publisherKey, publisher); }) ==
           SecretBytes{*token};
  });
  if (!device) return fail("no paired device matches the authentication token");

  const auto secret = subscribe.oweKeys.sharedSecret(*publisherKey);
  if (!secret) return std::nullopt;
  // Passes the device along, so the response keys name who has to answer;
  // verifyAuthenticationResponse gives up without it.
  const auto keys = exchangeKeys({subscribe.oweKeys.publicKey(), subscribe.address}, {*publisherKey, publisher},
                                 secret->bytes(), device);
  if (!keys) return fail("authentication key derivation failed");

  auto message = makeAuthenticationMessage(myIdentity, subscribe.oweKeys, *publisherKey, subscribe.serviceSpecificInfo,
                                           keys->request);
  if (!message) return fail("encrypting the request failed");
  // The caller has to keep the response keys until the answer comes, and use the same OWE keys
  // then, as the publisher signs over their public key.
  return Request{keys->response, subscribe.oweKeys.pmk(*publisherKey, OWEKeys::Role::subscriber, secret->bytes()),
                 *std::move(message)};
}

auto LongTermPairingKeys::generateAuthenticationResponse(const WiFiAddress& subscriber,
                                                         const NANGenericServiceProtocol& request,
                                                         const LocalService& publish) const -> std::optional<Response> {
  const auto fail = failureOf("response generation");
  const auto& subscriberKey = request.customAttributes().publicKey;
  const auto& sealedProof = request.customAttributes().encryptedSignature;
  if (!subscriberKey) return fail("no public key found");
  if (!sealedProof) return fail("no encrypted signature found");

  const auto secret = publish.oweKeys.sharedSecret(*subscriberKey);
  if (!secret) return fail("shared secret derivation failed");
  // The received key and address take the subscriber's place and our own the publisher's. No
  // device is named: the subscriber is still unknown, and the keys are needed to learn who it
  // claims to be.
  const auto keys = exchangeKeys({*subscriberKey, subscriber}, {publish.oweKeys.publicKey(), publish.address},
                                 secret->bytes(), std::nullopt);
  if (!keys) return fail("authentication key derivation failed");

  const auto proof = openAuthenticationMessage(*sealedProof, keys->request);
  if (!proof) return fail("authentication request parsing failed");
  // The identifier is only a claim at this point. It selects the public identity whose signing key
  // the next step checks the proof with.
  const auto device = pairedDevices->firstPairedDevice(
      [&](const PublicIdentity& candidate) { return candidate.identity.identifier == proof->identifier; });
  if (!device) return fail("no paired device matches the authentication request");
  if (!verifyAuthenticationMessage(*proof, *device, publish.oweKeys, *subscriberKey, keys->request)) {
    return fail("authentication request verification failed");
  }

  // Made only after the request is verified, so an unknown sender gets no sealed proof of our
  // identity.
  auto message = makeAuthenticationMessage(myIdentity, publish.oweKeys, *subscriberKey, publish.serviceSpecificInfo,
                                           keys->response);
  if (!message) return fail("encrypting the response failed");
  // Service information that is absent or does not open is passed on as none and does not undo the
  // authentication.
  return Response{publish.oweKeys.pmk(*subscriberKey, OWEKeys::Role::publisher, secret->bytes()), *std::move(message),
                  openExtraServiceSpecificInfo(request, keys->request)};
}

auto LongTermPairingKeys::verifyAuthenticationResponse(const NANGenericServiceProtocol& response,
                                                       const AuthenticationKeys& responseKeys, const OWEKeys& oweKeys)
    -> std::optional<NANGenericServiceProtocol> {
  const auto fail = failureOf("response verification");
  const auto& device = responseKeys.pairedPublishDevice;
  if (!device) return fail("no paired device information was found");
  const auto& publisherKey = response.customAttributes().publicKey;
  const auto& sealedProof = response.customAttributes().encryptedSignature;
  if (!sealedProof || !publisherKey) return fail("no encrypted signature or public key found");

  const auto proof = openAuthenticationMessage(*sealedProof, responseKeys);
  if (!proof) return fail("authentication response parsing failed");
  // The answer must come from the very device whose token matched in the request; another paired
  // device is refused too.
  if (proof->identifier != device->identity.identifier) return fail("identifiers did not match");
  // The key is taken from the response, and the signature covers it together with our own, so a
  // response that carries another key than the signed one fails.
  if (!verifyAuthenticationMessage(*proof, *device, oweKeys, *publisherKey, responseKeys)) {
    pairingLogger.logError("Authentication response verification failed");
    return std::nullopt;
  }
  // An empty value replaces service information that is absent or does not open, so that none
  // means only that the response was not verified.
  return openExtraServiceSpecificInfo(response, responseKeys).value_or(NANGenericServiceProtocol{});
}

}  // namespace peerlink
