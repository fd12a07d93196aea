/*
 * Validates service names and derives their two other forms: a folded text for comparison and a
 * hash as the service ID.
 */
#include "PeerFabric/NAN/NANServiceName.h"

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "platform/crypto/Digest.h"
#include "platform/text/Unicode.h"

namespace peerlink {
namespace {

bool isNameByItself(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_' || c == '.';
}

}  // namespace

NANServiceName::NANServiceName(std::string_view text)
    : string_{text}, folded_{platform::normalizedNFC(platform::lowercased(text))} {}

std::optional<NANServiceName> NANServiceName::validate(std::string_view text) {
  if (text.empty() || text.size() > maximumLength || !platform::isValidUTF8(text)) return std::nullopt;
  // The size counts bytes, so a lone "é" has size 2 and passes, while "*" is refused.
  if (text.size() == 1 && !isNameByItself(text.front())) return std::nullopt;
  return NANServiceName{text};
}

// Starts from string_ and not from folded_, because NFC could change the bytes that peers hash.
NANServiceName::Hash NANServiceName::serviceID() const {
  return load<Hash>(platform::crypto::sha256(asBytes(platform::lowercased(string_))));
}

}  // namespace peerlink
