#pragma once

#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/Keys/KeySerialization.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"
#include "platform/value/UUID.h"

namespace peerlink {

/// What our own devices tell each other inside the generic service protocol: the material of key agreement and
/// pairing, and what keeps datapaths alive. On the air it is a list of elements behind the device vendor's OUI. A
/// field that is present but empty travels as such.
struct NANCustomAttributes {
  enum class Flag : std::uint8_t { watchdogResetTriggered = 0x02, furtherServiceDiscoveryRequest = 0x04 };

  BitSet<Flag> flags{};
  std::optional<std::uint8_t> datapathSubscribeID{};  ///< The subscribe that a datapath request stems from.
  std::optional<P256PublicKey> publicKey{};           ///< Of the sender's `OWEKeys`.
  std::optional<ByteString> publisherAuthenticationToken{};
  std::optional<ByteString> encryptedSignature{};
  std::optional<ByteString> encryptedExtraServiceSpecificInfo{};
  std::optional<platform::UUID> keepAliveUUID{};
  std::optional<std::vector<NANPeerServiceIdentifier>> keepAliveDatapathIdentifiers{};
  std::optional<NANInternetSharingStatistics::Requester> internetSharingStatistics{};

  /// Reads to the end. Unknown elements are skipped, the last of a kind counts, and a bad one fails the record.
  static NANCustomAttributes read(BinaryDecoder& in);
  /// None when there is nothing to say. A field too long for an element is left out.
  std::optional<ByteString> encoded() const;

  /// Names the security fields that are present and shows none of their bytes.
  std::string description() const;
  bool operator==(const NANCustomAttributes&) const = default;
};

}  // namespace peerlink
