#include "PeerFabric/DNSRecords/DNSRecords.h"

#include <boost/container_hash/hash.hpp>
#include <gtest/gtest.h>

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink::DNSRecords {
namespace {

using enum ParsingError;

const PTR television{"TV", {"_a", Layer3Protocol::udp, 2}};
const IPv6Address linkLocal{{0xFE, 0x80, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x01}};

struct Wire {
  ByteString key;
  std::optional<ByteString> value;
};

TEST(DNSRecords, EachKindHasItsKeyAndValue) {
  const std::pair<DNSRecord, Wire> rows[] = {
      {Identifier::vidcast, {"08 5F76696463617374 C00C 000C 01"_hex}},
      {television, {"02 5F61 C01C 000C 02"_hex, "02 5456 C027"_hex}},
      {TXT{television, {1, 'x'}}, {"02 5456 02 5F61 C01C 0010 02"_hex, "0178"_hex}},
      {SRV{television, 8080, "den", 1, 2}, {"02 5456 02 5F61 C01C 0021 02"_hex, "0100 0200 1F90 03 64656E C011"_hex}},
      {Browse{RecordType::TXT, television}, {"02 5456 02 5F61 C01C 0010 02"_hex}},
      {BrowseHost{RecordType::HTTPS, "den"}, {"03 64656E C011 0041 01"_hex}},
      {AAAA::forPeer("den", {{0x00, 0x11, 0x22, 0xAA, 0xBB, 0xCC}}),
       {"03 64656E C011 001C 01"_hex, "FE80 0000 0000 0000 0211 22FF FEAA BBCC"_hex}},
      {ARPA{"den", linkLocal, 3},
       {"0131 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130"
        "0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0130 0138 0165 0166"
        "03 697036 04 61727061 00 000C 03"_hex,
        "03 64656E C011"_hex}},
  };
  for (const auto& [record, wire] : rows) {
    SCOPED_TRACE(textOf(record));
    EXPECT_EQ(keyData(record), wire.key);
    EXPECT_EQ(valueData(record), wire.value);
    EXPECT_EQ(textOf(decode(wire.key, wire.value)), textOf(record));
    EXPECT_EQ(decode(wire.key, wire.value), record);
  }
}

TEST(DNSRecords, ReadsNamesHoweverTheyAreWritten) {
  const DNSRecord service = Identifier{"_a"};
  EXPECT_EQ(decode("02 5F61 04 5F746370 05 6C6F63616C 00 000C 01"_hex), service);
  EXPECT_EQ(decode("02 5F61 03 746370 C011 000C 01"_hex), service);
  EXPECT_EQ(decode("02 5F61 04 5F746370 05 6C6F63616C 40 000C 01"_hex), service);
}

TEST(DNSRecords, NamesThatResembleThoseOfThePrefixSurvive) {
  for (const auto* name : {"lo", "local", "_t", "_tcp", "localhost"}) {
    for (const auto& record : std::vector<DNSRecord>{AAAA{name, linkLocal}, SRV{{name, {name}}, 0, name}}) {
      EXPECT_EQ(decode(keyData(record), valueData(record)), record) << name;
    }
  }
}

TEST(DNSRecords, DataIsTheValueWhateverFollowsTheKeyAndHoweverLongItIs) {
  const TXT record{television, ByteString(3000, 'x')};
  auto key = keyData(record);
  append(key, "EEEE"_hex);
  EXPECT_EQ(decode(key, record.userInfo), DNSRecord{record});
}

TEST(DNSRecords, RefusesWhatIsMalformed) {
  const auto instanceKey = [](RecordType type) { return keyData(Browse{type, television}); };
  const auto hostKey = [](RecordType type) { return keyData(BrowseHost{type, "den"}); };
  const struct {
    const char* fault;
    Wire wire;
    ParsingError error;
  } rows[] = {
      {"empty key", {}, lengthOutOfBounds},
      {"label past the end", {"05 5F61"_hex}, lengthOutOfBounds},
      {"half a pointer", {"02 5F61 C0"_hex}, lengthOutOfBounds},
      {"pointer at its own name", {"02 5F61 C027 000C 01"_hex}, lengthOutOfBounds},
      {"pointer forward", {"C029 00 000C 01"_hex}, lengthOutOfBounds},
      {"no version", {"02 5F61 C00C 000C"_hex}, lengthOutOfBounds},
      {"key that would run into the value", {"02 5456 02 5F61 C01C 0010"_hex, "0178"_hex}, lengthOutOfBounds},
      {"unknown type", {"02 5F61 C00C 0034 01"_hex}, incorrectType},
      {"label that is not UTF-8", {"02 C328 C00C 000C 01"_hex}, incorrectType},
      {"unknown protocol", {"02 5F61 02 5F62 C011 000C 01"_hex}, incorrectType},
      {"other domain", {"03 64656E 02 6C6F 00 001C 01"_hex}, incorrectType},
      {"host question for an instance", {instanceKey(RecordType::A)}, incorrectType},
      {"instance question for a host", {hostKey(RecordType::SRV)}, incorrectType},
      {"data of another type", {hostKey(RecordType::A), "7F000001"_hex}, incorrectType},
      {"PTR without instance", {keyData(television), "00"_hex}, lengthOutOfBounds},
      {"empty TXT", {instanceKey(RecordType::TXT), ByteString{}}, lengthOutOfBounds},
      {"SRV without host", {instanceKey(RecordType::SRV), "0000 0000 0050"_hex}, lengthOutOfBounds},
      {"SRV host elsewhere", {instanceKey(RecordType::SRV), "0000 0000 0050 01 61 00"_hex}, incorrectType},
      {"short address", {hostKey(RecordType::AAAA), ByteString(15)}, incorrectType},
      {"address of an instance", {instanceKey(RecordType::AAAA), ByteString(16)}, lengthOutOfBounds},
      {"too few nibbles", {"0131 0130 03 697036 04 61727061 00 000C 01"_hex, "01 61 C011"_hex}, incorrectType},
      {"reverse name of one label", {"04 61727061 00 000C 01"_hex, "01 61 C011"_hex}, incorrectType},
  };
  for (const auto& row : rows) {
    EXPECT_THAT([&] { decode(row.wire.key, row.wire.value); }, failsWith(row.error)) << row.fault;
  }
}

TEST(DNSRecords, RefusesToBuildALabelThatIsTooLong) {
  EXPECT_EQ(keyData(Identifier{std::string(63, 'a')}).size(), 69);
  const PTR instance{std::string(64, 'a'), Identifier::vidcast};
  EXPECT_THAT([&] { valueData(instance); }, failsWith(lengthOutOfBounds));
  EXPECT_THAT([&] { keyData(TXT{instance}); }, failsWith(lengthOutOfBounds));
}

TEST(DNSRecords, ServicesAndInstancesIgnoreCaseButHostsDoNot) {
  const PTR upper{"KÜCHE", {"_VIDCAST"}};
  const PTR lower{"küche", Identifier::vidcast};
  EXPECT_EQ(upper, lower);
  EXPECT_EQ(boost::hash<PTR>{}(upper), boost::hash<PTR>{}(lower));
  EXPECT_EQ(textOf(upper), "KÜCHE._VIDCAST._tcp.local");
  EXPECT_NE((SRV{lower, 1, "Den"}), (SRV{lower, 1, "den"}));
}

}  // namespace
}  // namespace peerlink::DNSRecords
