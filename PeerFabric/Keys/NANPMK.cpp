#include "PeerFabric/Keys/NANPMK.h"

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/NAN/NANServiceName.h"

namespace peerlink {

NANPMK::ID NANPMK::ID::derive(NANCipherSuite suite, const WiFiAddress& first, const WiFiAddress& second,
                              const NANServiceName& service, const NANPMK& pmk) {
  const auto message = encode(asBytes("NAN PMK Name"), first, second, service.serviceID());
  return load<ID>(hmac(hashFunctionOf(suite), pmk.data.bytes(), message).bytes());
}

}  // namespace peerlink
