#pragma once

#include "PeerFabric/Base.h"
#include "platform/crypto/SecretBytes.h"

namespace peerlink {

enum class NANCipherSuite : std::uint8_t;
class NANServiceName;
struct WiFiAddress;

/// The pairwise master key (PMK) of a secured datapath.
struct NANPMK {
  static constexpr bool isSecret = true;
  static constexpr std::size_t length = 32;

  /// The PMK identifier (PMKID), which names a PMK in frames. It is no secret.
  struct ID {
    static constexpr std::size_t length = 16;

    std::array<std::uint8_t, length> data{};

    /// None for another length.
    static std::optional<ID> fromData(ByteView bytes) {
      return bytes.size() == length ? platform::loadPrefix<ID>(bytes) : std::nullopt;
    }

    /// The PMKID that Wi-Fi Aware defines for two devices and a service. The order of the addresses matters.
    static ID derive(NANCipherSuite suite, const WiFiAddress& first, const WiFiAddress& second,
                     const NANServiceName& service, const NANPMK& pmk);

    bool operator==(const ID&) const = default;
  };

  platform::crypto::SecretArray<length> data;

  /// A security configuration with this key has no fixed PMK: one is agreed with each peer.
  static NANPMK zero() { return {}; }

  /// None for another length.
  static std::optional<NANPMK> fromData(ByteView bytes) {
    const auto key = platform::crypto::SecretArray<length>::fromBytes(bytes);
    return key ? std::optional{NANPMK{*key}} : std::nullopt;
  }

  bool operator==(const NANPMK&) const = default;
};

}  // namespace peerlink
