#include "PeerFabric/Keys/OWEKeys.h"

#include "platform/crypto/Failure.h"

namespace peerlink {

OWEKeys OWEKeys::generate() {
  try {
    return {P256PrivateKey::generate()};
  } catch (const platform::crypto::Failure& failure) {
    throw WiFiError{Morvane80211Status::insufficientMemory, failure.what()};
  }
}

}  // namespace peerlink
