#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Keys/NANPMK.h"
#include "PeerFabric/NAN/NANCipherSuite.h"
#include "PeerFabric/NAN/NANServiceName.h"
#include "platform/crypto/SecretBytes.h"

namespace peerlink {

/// What a client may give in place of a PMK. It is never empty.
class NANPassphrase {
 public:
  static constexpr bool isSecret = true;

  /// None for the empty text.
  static std::optional<NANPassphrase> make(std::string_view text);

  /// The UTF-8 of the text as it was given.
  ByteView bytes() const { return text_.bytes(); }

  /// Derives the PMK that both ends of a datapath use. `publisher` is the publisher's management address.
  NANPMK pmk(NANCipherSuite suite, const NANServiceName& service, const WiFiAddress& publisher) const;

  /// Passphrases that are canonically equivalent in Unicode are equal.
  bool operator==(const NANPassphrase& other) const;

 private:
  explicit NANPassphrase(std::string_view text) : text_{asBytes(text)} {}

  platform::crypto::SecretBytes text_;
};

}  // namespace peerlink
