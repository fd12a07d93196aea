#pragma once

#include "PeerFabric/Keys/OWEKeys.h"
#include "PeerFabric/NANService/NANGenericServiceProtocol.h"
#include "PeerFabric/Pairing/AuthenticationKeys.h"

/// The request and the response of the pairing exchange have one form: the sender's OWE public key, a sealed proof of
/// its identity, and its sealed service information. Each function takes the keys of the sender's direction.
namespace peerlink {

/// How many bytes longer the encoded message is than the standard attributes that it seals.
inline constexpr std::size_t authenticationMessageOverhead = 253;

/// The opened proof, before it is verified.
struct IdentityProof {
  platform::UUID identifier;
  P256Signature signature;  ///< Over the sender's and then the receiver's OWE public key.
  ByteString mac;           ///< Over the identifier.
};

/// Seals only the standard attributes of `serviceSpecificInfo`. Gives none when the crypto library fails.
std::optional<NANGenericServiceProtocol> makeAuthenticationMessage(const PrivateIdentity& sender,
                                                                   const OWEKeys& senderKeys,
                                                                   const P256PublicKey& receiverKey,
                                                                   const NANGenericServiceProtocol& serviceSpecificInfo,
                                                                   const AuthenticationKeys& keys);

/// Logs why it gives none.
std::optional<IdentityProof> openAuthenticationMessage(ByteView encryptedSignature, const AuthenticationKeys& keys);

bool verifyAuthenticationMessage(const IdentityProof& proof, const PublicIdentity& sender, const OWEKeys& receiverKeys,
                                 const P256PublicKey& senderKey, const AuthenticationKeys& keys);

/// Gives the sender's service information, or none when `message` has none or it cannot be opened.
std::optional<NANGenericServiceProtocol> openExtraServiceSpecificInfo(const NANGenericServiceProtocol& message,
                                                                      const AuthenticationKeys& keys);

}  // namespace peerlink
