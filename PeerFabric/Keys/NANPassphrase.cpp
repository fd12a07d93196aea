#include "PeerFabric/Keys/NANPassphrase.h"

#include "PeerFabric/Keys/Derivation.h"
#include "platform/text/Unicode.h"

namespace peerlink {
namespace {

platform::crypto::SecretBytes normalized(ByteView text) {
  auto clear = platform::normalizedNFC(asText(text));
  platform::crypto::SecretBytes secret{asBytes(clear)};
  platform::crypto::wipe({reinterpret_cast<std::uint8_t*>(clear.data()), clear.size()});
  return secret;
}

}  // namespace

std::optional<NANPassphrase> NANPassphrase::make(std::string_view text) {
  if (text.empty()) return std::nullopt;
  return NANPassphrase{text};
}

NANPMK NANPassphrase::pmk(NANCipherSuite suite, const NANServiceName& service, const WiFiAddress& publisher) const {
  constexpr int iterations = 4096;
  constexpr std::uint8_t saltVersion = 0;
  ByteString salt{saltVersion, rawValue(suite)};
  append(salt, service.serviceID().data);
  append(salt, publisher.address);
  const auto key = pbkdf2(hashFunctionOf(suite), bytes(), salt, iterations, NANPMK::length);
  return *NANPMK::fromData(key.bytes());
}

bool NANPassphrase::operator==(const NANPassphrase& other) const {
  return normalized(bytes()) == normalized(other.bytes());
}

}  // namespace peerlink
