#include "PeerFabric/Keys/KeySerialization.h"

#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "testing/Failures.h"
#include "testing/P256BasePoint.h"

namespace peerlink {
namespace {

template <class Key>
auto reading(ByteString bytes) {
  return [bytes = std::move(bytes)] {
    BinaryDecoder in{bytes};
    return readKey<Key>(in);
  };
}

TEST(KeySerialization, ReadsRawForms) {
  const auto one = encode(ByteString(31), "01"_hex);
  EXPECT_EQ(reading<P256PrivateKey>(one)().publicKey(), reading<P256PublicKey>(basePointBytes())());
  EXPECT_EQ(copyOf(reading<P256Signature>(basePointBytes())().raw), basePointBytes());
}

TEST(KeySerialization, RefusesWhatIsNoKey) {
  auto offCurve = basePointBytes();
  offCurve.back() ^= 1;
  for (const auto& bytes : {offCurve, encode("04"_hex, basePointBytes()), encode(basePointBytes(), "00"_hex)}) {
    EXPECT_THAT(reading<P256PublicKey>(bytes), failsWith(ParsingError::incorrectType));
  }
  EXPECT_THAT(reading<P256PublicKey>({}), failsWith(ParsingError::lengthOutOfBounds));
}

}  // namespace
}  // namespace peerlink
