/*
 * Checks how the decoder reads records, lists and length-prefixed values, and how it fails on
 * input that is short, of unknown kind or without progress. Sample is read from its description
 * alone, while Element and the types inside the tests bring their own readers. The last tests
 * cover encoding limits and the bit helpers.
 */
#include "PeerFabric/Bytes/BinaryDecoder.h"

#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/Bytes/OUI.h"
#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

const auto outOfBounds = failsWith(ParsingError::lengthOutOfBounds);
const auto wrongType = failsWith(ParsingError::incorrectType);

BOOST_DEFINE_FIXED_ENUM_CLASS(Kind, std::uint8_t, plain, fancy)

enum class Flag : std::uint16_t { first = 0x0001, top = 0x8000 };
BOOST_DESCRIBE_ENUM(Flag, top, first)

struct Sample {
  Kind kind{};
  // Takes no bytes, since the decoder leaves optional members absent; `number` follows `kind`
  // directly.
  std::optional<std::uint32_t> never;
  std::int16_t number{};
  BitSet<Flag> flags;
  OUI owner;
  std::vector<std::uint16_t> rest;
};
BOOST_DESCRIBE_STRUCT(Sample, (), (kind, never, number, flags, owner, rest))

struct Element {
  Kind kind{};
  static Element read(BinaryDecoder& in) { return {knownCase<Kind>(in.read<AttributeTLV>().type)}; }
};

TEST(BinaryDecoder, ReadsWritesAndPrintsARecordFromItsDescription) {
  // After the kind, feff is 0xFFFE or -2, 0381 is 0x8103 with the unnamed bits 0x0102, and 3412 is
  // 4660.
  const auto bytes = "01 feff 0381 506f9a 3412 0100"_hex;
  const auto sample = decodeValue<Sample>(bytes);
  EXPECT_EQ(fmt::format("{}", sample),
            "Sample(kind: fancy, never: none, number: -2, flags: top, first, owner: WiFiAlliance, rest: [4660, 1])");
  EXPECT_EQ(encode(sample), bytes);  // also the flag without a name
  EXPECT_THAT([] { decodeValue<Sample>("02 feff 0381 506f9a"_hex); }, wrongType);
  // The lone byte 34 is half an element, which fails the list instead of ending it.
  EXPECT_THAT([] { decodeValue<Sample>("01 feff 0381 506f9a 34"_hex); }, outOfBounds);
}

TEST(BinaryDecoder, AFailedReadLeavesTheCursor) {
  const auto bytes = "12 34 02"_hex;
  BinaryDecoder in{bytes};
  EXPECT_THAT([&] { in.u32(); }, outOfBounds);
  EXPECT_EQ(in.readBigEndian<std::uint16_t>(), 0x1234);
  EXPECT_THAT([&] { in.readData(SIZE_MAX); }, outOfBounds);
  EXPECT_TRUE(in.read<bool>());
  EXPECT_TRUE(in.readRest().empty());
  EXPECT_THAT([&] { in.readRemainingData(); }, outOfBounds);
}

TEST(BinaryDecoder, OnlyTheTolerantListSkipsUnknownKindsAndNeitherSkipsDamage) {
  // The middle element has the unknown type 7 and a length of 1. Element consumes it whole before
  // knownCase throws, which lets readKnown go on behind it.
  const auto unknownInTheMiddle = "00 0000  07 0100 aa  01 0000"_hex;
  const auto known = BinaryDecoder{unknownInTheMiddle}.readKnown<Element>();
  ASSERT_EQ(known.size(), 2);
  EXPECT_EQ(known[1].kind, Kind::fancy);
  EXPECT_THAT([&] { BinaryDecoder{unknownInTheMiddle}.readList<Element>(); }, wrongType);
  EXPECT_THAT([] { BinaryDecoder{"00 0000  07 0200 aa"_hex}.readKnown<Element>(); }, outOfBounds);
}

TEST(BinaryDecoder, AListWhoseElementsTakeNoBytesEnds) {
  struct Empty {
    static Empty read(BinaryDecoder&) { return {}; }
  };
  // Refuses without consuming, so a list that merely skipped it would meet the same byte again for
  // ever.
  struct Refusing {
    static Refusing read(BinaryDecoder&) { throwIncorrectType(); }
  };
  const auto bytes = "00"_hex;
  EXPECT_THAT([&] { BinaryDecoder{bytes}.readList<Empty>(); }, outOfBounds);
  EXPECT_THAT([&] { BinaryDecoder{bytes}.readCounted<Empty>(SIZE_MAX); }, outOfBounds);
  EXPECT_THAT([&] { BinaryDecoder{bytes}.readKnown<Refusing>(); }, outOfBounds);
}

TEST(TypeLengthValue, PadsAValueByItsOwnLength) {
  using VendorRecord = TypeLengthValue<std::uint16_t, std::uint16_t>;
  constexpr auto aligned = BinaryDecoder::TLVDecodingStrategy::fourByteAligned;
  // Five value bytes are padded to eight. The leading ff shifts the records to an odd offset,
  // where padding by position would take two bytes, not three.
  const auto bytes = "ff  0100 0500 0102030405 eeeeee  0200 0000"_hex;
  BinaryDecoder in{bytes, aligned};
  in.u8();
  const auto records = in.readList<VendorRecord>();
  ASSERT_EQ(records.size(), 2);
  EXPECT_EQ(encode(records), "0100 0500 0102030405  0200 0000"_hex);
  // The value is there, but its three bytes of padding are missing.
  EXPECT_THAT([] { BinaryDecoder("0100 0100 aa"_hex, aligned).read<VendorRecord>(); }, outOfBounds);
}

TEST(TypeLengthValue, LeavesOutAValueAsLongAsItsLargestLength) {
  using Short = TypeLengthValue<std::uint8_t, std::uint8_t>;
  EXPECT_EQ(encode(Short::make(7, ByteString(254))).size(), 256);
  EXPECT_TRUE(encode(Short::make(7, ByteString(255))).empty());
}

TEST(Bits, FieldsAreCutToTheirWidthAndReachTheTopBit) {
  // 13 is 1101, of which three bits keep 101, and that shifted by four is 0x50.
  EXPECT_EQ((setBits<4, 3, std::uint8_t>(13)), 0x50);
  EXPECT_EQ((setBits<0, 64, std::uint64_t>(-1)), UINT64_MAX);
  // Bits 15, 8 and 6 are set. Counted from bit 6, the lower two give 5, and bit 15 lies outside
  // the field.
  EXPECT_EQ((bits<6, 9>(std::uint16_t{0x8140})), 5);
  const SplitBitEnum<Kind, Kind> split{0x71};
  EXPECT_EQ(split.type(), Kind::fancy);
  // The other half of the byte is 7, which is no Kind, so the result is none rather than an error.
  EXPECT_EQ(split.status(), std::nullopt);
}

}  // namespace
}  // namespace peerlink
