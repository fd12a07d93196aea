/*
 * Encodes samples and decodes them again, then feeds the decoder damaged or mismatched input and
 * expects Malformed, covering truncation, wrong types, impossible counts, memory growth and deep
 * nesting.
 */
#include "platform/msgport/Codec.h"

#include <gtest/gtest.h>

#include "platform/base/Enumeration.h"

namespace platform::msgport {
namespace {

enum class Colour : std::int16_t { red = -1 };

struct Sample {
  bool flag = false;
  Colour colour{};
  double ratio = 0;
  std::string text;
  std::array<std::uint8_t, 2> address{};
  std::vector<std::optional<std::uint32_t>> numbers;
  std::variant<std::monostate, ByteString> choice;
  crypto::SecretBytes key;
  Dictionary details;

  bool operator==(const Sample&) const = default;
};
// Only described members cross the wire, so a member left out of this list would not be encoded.
BOOST_DESCRIBE_STRUCT(Sample, (), (flag, colour, ratio, text, address, numbers, choice, key, details))

Sample sample() {
  return {true,
          Colour{77},
          0.5,
          "grüß",
          {1, 2},
          {7, std::nullopt},
          ByteString{3},
          crypto::SecretBytes{asBytes("key")},
          Dictionary{{"rates", Array{6, 12}}}};
}

TEST(Codec, ReadsBackWhatItWrote) { EXPECT_TRUE(decode<Sample>(encode(sample())) == sample()); }

TEST(Codec, RefusesAMessageThatIsCutOffOrGoesOn) {
  auto bytes = encode(sample());
  // The size stops short of the full length, so every proper prefix is tried, the empty one
  // included.
  for (std::size_t size = 0; size < bytes.size(); ++size) {
    EXPECT_THROW(decode<Sample>(ByteView{bytes}.first(size)), Malformed) << size;
  }
  bytes.push_back(0);
  EXPECT_THROW(decode<Sample>(bytes), Malformed);
}

TEST(Codec, RefusesValuesOfAnotherType) {
  using Address = std::array<std::uint8_t, 6>;
  EXPECT_THROW(decode<std::uint32_t>(encode(std::int32_t{1})), Malformed);
  EXPECT_THROW(decode<bool>(encode(std::uint32_t{1})), Malformed);
  EXPECT_THROW(decode<std::string>(encode(ByteString{'a'})), Malformed);
  // C0 AF is an overlong form of a slash, so the kind matches but the UTF-8 check fails.
  EXPECT_THROW(decode<std::string>(encode(std::string{"\xC0\xAF"})), Malformed);
  EXPECT_THROW(decode<Address>(encode(ByteString(5))), Malformed);
  EXPECT_THROW(decode<Address>(encode(ByteString(7))), Malformed);
  EXPECT_THROW(decode<Dictionary>(encode(Value{Array{}})), Malformed);
}

TEST(Codec, RefusesCountsThatCannotBeTrue) {
  const auto counted = [](Kind kind, std::uint8_t count) { return ByteString{rawValue(kind), count, 0, 0, 0}; };
  using Choice = std::variant<std::monostate>;
  EXPECT_THROW(decode<bool>(counted(Kind::boolean, 2)), Malformed);
  EXPECT_THROW(decode<std::optional<std::monostate>>(counted(Kind::optional, 2)), Malformed);
  EXPECT_THROW(decode<Choice>(counted(Kind::choice, 1)), Malformed);
  // These elements take no bytes, so running out of input could not stop the loop; 255 is refused
  // because it exceeds the 5 bytes of the message.
  EXPECT_THROW(decode<std::vector<std::monostate>>(counted(Kind::list, 255)), Malformed);
}

TEST(Codec, RefusesAMessageThatGrowsAHundredfoldInMemory) {
  // The array's 900,000 elements exceed the 10,000 values that the decoder allows in one object.
  EXPECT_THROW(decode<Value>(encode(Value{Array(900'000)})), Malformed);
}

struct Tree {
  std::vector<Tree> branches;
};
BOOST_DESCRIBE_STRUCT(Tree, (), (branches))

TEST(Codec, RefusesRecordsThatAreNestedTooDeeply) {
  const auto nested = [](std::size_t depth) {
    // Each level is a list of one tree, and the last is empty: depth 2 gives the counts 1 and 0.
    ByteString bytes;
    while (depth-- > 0) append(bytes, ByteString{rawValue(Kind::list), depth > 0, 0, 0, 0});
    return bytes;
  };
  EXPECT_NO_THROW(decode<Tree>(nested(Value::deepestNesting)));
  // The depth is counted back down after each list, so 1000 siblings reach only depth 2.
  EXPECT_NO_THROW(decode<Tree>(encode(Tree{std::vector<Tree>(1000)})));
  EXPECT_THROW(decode<Tree>(nested(200'000)), Malformed);
}

}  // namespace
}  // namespace platform::msgport
