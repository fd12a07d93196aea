/*
 * Checks that items survive a round trip through reader and writer, that a truncated value is told
 * from stray trailing bytes, and that an oversized value is refused.
 */
#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"

#include <gtest/gtest.h>

#include "testing/Hex.h"

namespace wlanctl {
namespace {

using platform::ByteString, platform::copyOf;

TEST(TLVReader, ReadsAndWritesEachFormat) {
  const struct {
    TLVFormat format;
    std::uint32_t type;
    std::uint8_t version;
    ByteString bytes;
  } cases[] = {
      {tlv::elements, 0x30, 0, "30 02 aabb"_hex},           {tlv::makerSubelements, 4, 7, "04 07 02 aabb"_hex},
      {tlv::p2pAttributes, 13, 0, "0d 0200 aabb"_hex},      {tlv::wpsAttributes, 0x104A, 0, "104a 0002 aabb"_hex},
      {tlv::anqpElements, 0x0107, 0, "0701 0200 aabb"_hex}, {tlv::longItems, 0, 0, "0200 aabb"_hex},
  };
  // Each case holds one item with the value aabb, so a wrong header size or byte order shows up in
  // the type, the value or the leftover bytes.
  for (const auto& [format, type, version, bytes] : cases) {
    TLVReader reader{bytes, format};
    const auto item = reader.next().value();
    EXPECT_EQ(item.type, type);
    EXPECT_EQ(item.version, version);
    EXPECT_EQ(copyOf(item.value), "aabb"_hex);
    EXPECT_TRUE(reader.isAtEnd());

    ByteString written;
    EXPECT_TRUE(appendTLV(written, format, type, item.value, version));
    EXPECT_EQ(written, bytes);
  }
}

TEST(TLVReader, TellsAnOverrunFromLeftoverBytes) {
  // In the first list the second item claims 2 bytes and has 1. In the other a lone 02 is too
  // short for a header, so nothing is claimed.
  for (const auto& [bytes, hasOverrun] : {std::pair{"01 01 aa  02 02 bb"_hex, true}, {"01 01 aa  02"_hex, false}}) {
    TLVReader reader{bytes, tlv::elements};
    EXPECT_TRUE(reader.next());
    EXPECT_FALSE(reader.next());
    EXPECT_FALSE(reader.isAtEnd());
    EXPECT_EQ(reader.hasOverrun(), hasOverrun);
  }
}

TEST(TLVReader, WritesNoValueTooLongForItsLength) {
  ByteString out;
  // 256 is the smallest size that a one-byte length can't express.
  EXPECT_FALSE(appendTLV(out, tlv::elements, 1, ByteString(256)));
  EXPECT_TRUE(out.empty());
}

}  // namespace
}  // namespace wlanctl
