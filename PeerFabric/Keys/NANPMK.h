#pragma once

#include "PeerFabric/Base.h"
#include "platform/crypto/SecretBytes.h"

namespace peerlink {

/// The pairwise master key of a secured datapath.
struct NANPMK {
  static constexpr bool isSecret = true;
  static constexpr std::size_t length = 32;

  /// The name of a PMK in frames. It is no secret.
  struct ID {
    static constexpr std::size_t length = 16;

    std::array<std::uint8_t, length> data{};

    /// None for another length.
    static std::optional<ID> fromData(ByteView bytes) {
      return bytes.size() == length ? platform::loadPrefix<ID>(bytes) : std::nullopt;
    }

    bool operator==(const ID&) const = default;
  };

  platform::crypto::SecretArray<length> data;

  /// Stands in a security configuration whose key is only agreed with each peer.
  static NANPMK zero() { return {}; }

  /// None for another length.
  static std::optional<NANPMK> fromData(ByteView bytes) {
    const auto key = platform::crypto::SecretArray<length>::fromBytes(bytes);
    return key ? std::optional{NANPMK{*key}} : std::nullopt;
  }

  bool operator==(const NANPMK&) const = default;
};

}  // namespace peerlink
