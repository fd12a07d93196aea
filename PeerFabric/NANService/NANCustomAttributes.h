#pragma once

#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/Keys/KeySerialization.h"
#include "PeerFabric/NANService/NANInternetSharingStatistics.h"
#include "platform/value/UUID.h"

namespace peerlink {

/// What our own devices tell each other inside the generic service protocol: the data for key agreement and pairing,
/// and the keep-alives of datapaths. It is encoded as a list of TLVs under the device vendor's OUI. A field that is
/// present but empty is sent as an empty TLV.
struct NANCustomAttributes {
  enum class Flag : std::uint8_t { watchdogResetTriggered = 0x02, furtherServiceDiscoveryRequest = 0x04 };

  BitSet<Flag> flags{};
  std::optional<std::uint8_t> datapathSubscribeID{};  ///< The subscribe that a datapath request stems from.
  std::optional<P256PublicKey> publicKey{};           ///< The public half of the sender's `OWEKeys`.
  std::optional<ByteString> publisherAuthenticationToken{};
  std::optional<ByteString> encryptedSignature{};
  std::optional<ByteString> encryptedExtraServiceSpecificInfo{};
  std::optional<platform::UUID> keepAliveUUID{};
  std::optional<std::vector<NANPeerServiceIdentifier>> keepAliveDatapathIdentifiers{};
  std::optional<NANInternetSharingStatistics::Requester> internetSharingStatistics{};

  /// Reads to the end. Unknown elements are skipped, the last of a kind counts, and a bad one fails the record.
  static NANCustomAttributes read(BinaryDecoder& in);
  /// Gives none when no field is set. A field that is too long for a TLV is left out.
  std::optional<ByteString> encoded() const;

  /// Names the security fields that are present and shows none of their bytes.
  std::string description() const;
  bool operator==(const NANCustomAttributes&) const = default;
};

}  // namespace peerlink
