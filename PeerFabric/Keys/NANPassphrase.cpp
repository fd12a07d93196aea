#include "PeerFabric/Keys/NANPassphrase.h"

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

bool NANPassphrase::operator==(const NANPassphrase& other) const {
  return normalized(bytes()) == normalized(other.bytes());
}

}  // namespace peerlink
