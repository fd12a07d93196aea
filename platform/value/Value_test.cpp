/*
 * Tests values, dates, UUIDs and dictionaries, then the archive, JSON and property list formats
 * and the C interface built on them. `oneOfEachKind` feeds the archive and JSON tests with a
 * sample of every kind, and `nested` probes the depth limit that the three readers share. The last
 * test runs in a child process, because it checks what happens during exit.
 */
#include "platform/value/Value.h"

#include <cmath>

#include <gtest/gtest.h>

#include "platform/value/Archive.h"
#include "platform/value/JSON.h"
#include "platform/value/PropertyList.h"
#include "platform/value/ValueRef.h"
#include "testing/Hex.h"

namespace platform {
namespace {

using namespace std::string_literals;
using Kind = Value::Kind;

constexpr auto uuidText = "E621E1F8-C36C-495A-93FC-0C247A3E6E5F";

/// In the order of `Kind`.
Array oneOfEachKind() {
  // The position of each element must equal its `Kind`, which the archive test relies on. The date
  // has a fraction and the text a zero byte, so that a format which loses either shows it.
  return {Value{},
          true,
          std::int8_t{-8},
          std::int16_t{-16},
          -32,
          INT64_MIN,
          std::uint8_t{8},
          std::uint16_t{16},
          32U,
          UINT64_MAX,
          0.5F,
          0.1,
          "a\0b"s,
          "00ff"_hex,
          Date{1.25},
          *UUID::parse(uuidText),
          Array{1, "two"},
          Dictionary{{1, "integer"}, {"1", "text"}},
          ErrorObject{"domain", -3, "It failed", std::nullopt, "Try again"}};
}

// The depth counts the arrays around the number: `nested(2)` is [[1]].
Value nested(std::size_t depth) {
  Value value = 1;
  for (; depth > 0; --depth) value = Array{value};
  return value;
}

TEST(Value, NumbersCompareAndConvertAcrossWidthsButBooleansStayApart) {
  EXPECT_EQ(Value{std::uint8_t{1}}, Value{1.0});
  // These two have the same 64 bits, so comparing bits would take them for equal. The next pair
  // would become equal if rounded to `double`.
  EXPECT_NE(Value{UINT64_MAX}, Value{-1});
  EXPECT_NE(Value{UINT64_MAX}, Value{UINT64_MAX - 1});
  EXPECT_NE(Value{true}, Value{1});
  // Both orders are tested because `==` takes a different branch when its left side is not a
  // number.
  EXPECT_NE(Value{1}, Value{true});

  // `number` keeps the low 8 bits of 511, which are 255, whereas `integer` refuses what does not
  // fit.
  EXPECT_EQ(Value{0x1FF}.number<std::uint8_t>(), 0xFF);
  EXPECT_EQ(Value{-2.9}.number<int>(), -2);
  EXPECT_EQ(Value{255}.integer<std::uint8_t>(), 255);
  // 1.0 and true are refused for their kind, although a byte could hold 1.
  for (const auto& value : Array{256, -1, 1.0, true}) EXPECT_FALSE(value.integer<std::uint8_t>());
  for (const auto& value : Array{NAN, 1e30, -1e30, true, "1"}) EXPECT_FALSE(value.number<std::int64_t>());
}

TEST(Dictionary, SetReplacesAndAddKeeps) {
  Dictionary dictionary{{"b", Dictionary{{"c", "01"_hex}}}};
  EXPECT_TRUE(dictionary.add(0, "first"));
  EXPECT_FALSE(dictionary.add(0, "second"));
  dictionary.set("0", 1);
  dictionary.set("0", Array{std::int8_t{65}, false, Value{}});
  // The integer 0 and the text "0" are separate keys that print alike, with the integer first.
  // "first" is still there because `add` left it alone.
  EXPECT_EQ(dictionary.description(), R"({0 = "first", 0 = [65, false, null], b = {c = <01>}})");
  EXPECT_EQ(dictionary["b"]["c"], "01"_hex);
  // "c" holds data, not a dictionary, and looking into it still gives null.
  EXPECT_TRUE(dictionary["b"]["c"]["d"].isNull());
}

TEST(Value, CanBeReplacedByItsOwnChild) {
  Value value = Dictionary{{"outer", Dictionary{{"inner", 7}}}};
  // The right side lies inside the value that is being replaced. This leaves {inner = 7}, and the
  // next line leaves 7.
  value = value["outer"];
  value = value["inner"];
  EXPECT_EQ(value, 7);
}

TEST(UUID, TextAndVersion) {
  EXPECT_EQ(UUID::parse("e621e1f8-c36c-495a-93fc-0c247a3e6e5f").value().description(), uuidText);
  // In turn: no text, a wrong character in a hyphen's place, a last digit that is not hexadecimal,
  // and a minus sign where a digit belongs.
  for (const auto* bad : {"", "E621E1F8xC36C-495A-93FC-0C247A3E6E5F", "E621E1F8-C36C-495A-93FC-0C247A3E6E5G",
                          "-621E1F8-C36C-495A-93FC-0C247A3E6E5F"}) {
    EXPECT_FALSE(UUID::parse(bad)) << bad;
  }
  // Index 14 follows 8 digits, a hyphen, 4 digits and another hyphen, which makes it the version
  // digit.
  EXPECT_EQ(UUID::random().description()[14], '4');
  EXPECT_NE(UUID::random(), UUID::random());
}

TEST(Date, TextStaysWithinTheCalendar) {
  EXPECT_EQ(Date::parse("2001-01-02T00:00:01Z"), Date{86401});
  // The C library would turn this into the 3rd of March, so the text formatted again differs.
  EXPECT_FALSE(Date::parse("2001-02-31T00:00:00Z"));
  EXPECT_EQ(Date{1e300}.description(), "9999-12-31T23:59:59Z");
  EXPECT_EQ(Date{NAN}.description(), "0001-01-01T00:00:00Z");
}

TEST(Archive, KeepsEveryKindAndRefusesEveryTruncation) {
  const auto bytes = archive(oneOfEachKind());
  const auto read = unarchive(bytes, KindSet::all()).value().as<Array>().value();
  EXPECT_EQ(read, oneOfEachKind());
  // Equality ignores the width of numbers, so the kinds need a check of their own.
  for (std::size_t index = 0; index < read.size(); ++index) EXPECT_EQ(read[index].kind(), static_cast<Kind>(index));
  // The full length is left out, so each input here lacks at least one byte.
  for (std::size_t length = 0; length < bytes.size(); ++length) {
    EXPECT_FALSE(unarchive(ByteView{bytes}.first(length), KindSet::all()));
  }
}

TEST(Archive, DecodesOnlyAllowedKindsAtAnyDepth) {
  const auto bytes = archive(Dictionary{{"a", Array{std::uint16_t{0x1234}}}});
  EXPECT_EQ(bytes, "01 11 01000000 0C 01000000 61 10 01000000 07 3412"_hex);
  EXPECT_TRUE(unarchive(bytes, KindSet{Kind::dictionary, Kind::array} | KindSet::numbers()));
  // The `uint16` lies two levels down, and allowing `int16` does not admit it.
  EXPECT_FALSE(unarchive(bytes, {Kind::dictionary, Kind::array, Kind::int16}));
  EXPECT_FALSE(unarchive(archive(true), KindSet::numbers()));
}

TEST(Archive, RefusesMalformedInput) {
  // The first member names the faulty part and appears in the message when a test fails.
  const std::pair<const char*, ByteString> inputs[] = {
      {"version", "02 00"_hex},
      {"kind", "01 FF"_hex},
      {"Boolean", "01 01 02"_hex},
      {"bytes left", "01 00 00"_hex},
      {"count", "01 10 FFFFFFFF 00"_hex},
      {"key kind", "01 11 01000000 00 00"_hex},
      {"key twice", "01 11 02000000 0C 00000000 00 0C 00000000 00"_hex},
  };
  for (const auto& [fault, bytes] : inputs) EXPECT_FALSE(unarchive(bytes, KindSet::all())) << fault;
}

TEST(Value, AllReadersBoundTheNesting) {
  for (const auto depth : {Value::deepestNesting, Value::deepestNesting + 1}) {
    const bool fits = depth <= Value::deepestNesting;
    // The writers have no such limit: all three must produce the deeper value too, so that the
    // readers are what refuses it.
    EXPECT_EQ(unarchive(archive(nested(depth)), KindSet::all()).has_value(), fits);
    EXPECT_EQ(parseJSON(jsonText(nested(depth))).has_value(), fits);
    EXPECT_EQ(parsePropertyList(*propertyListText(nested(depth))).has_value(), fits);
  }
  // Without a limit, recursion this deep could exhaust the stack.
  EXPECT_FALSE(parseJSON(std::string(100'000, '[') + std::string(100'000, ']')));
}

TEST(JSON, WritesEveryKind) {
  // JSON loses some distinctions: widths disappear, the date drops its quarter second, and the
  // keys 1 and "1" fall together, leaving the text entry. The error's absent field is left out.
  EXPECT_EQ(jsonText(oneOfEachKind()),
            R"([null,true,-8,-16,-32,-9223372036854775808,8,16,32,18446744073709551615,0.5,0.1,"a\u0000b",)"
            R"({"$data":"00FF"},{"$date":"2001-01-01T00:00:01Z"},{"$uuid":"E621E1F8-C36C-495A-93FC-0C247A3E6E5F"},)"
            R"([1,"two"],{"1":"text"},)"
            R"({"code":-3,"description":"It failed","domain":"domain","recoverySuggestion":"Try again"}])");
  EXPECT_EQ(jsonText(Array{NAN, "\xFF"}), "[null,\"\uFFFD\"]");
}

TEST(JSON, ReadsBackWhatItCanExpress) {
  // The last entry looks like tagged data but holds no hexadecimal digits, so it has to come back
  // as an ordinary dictionary.
  const Value value = Dictionary{{"list", Array{Value{}, false, -1, UINT64_MAX, 0.1, "\"\n", Dictionary{}}},
                                 {"tagged", Array{"00ff"_hex, Date{60}, *UUID::parse(uuidText)}},
                                 {"untagged", Dictionary{{"$data", "not hex"}}}};
  EXPECT_EQ(parseJSON("// a comment\n" + jsonText(value, JSONStyle::indented)), value);
  for (const auto* bad : {"", "{", "1 2", "\"\xFF\""}) EXPECT_FALSE(parseJSON(bad)) << bad;
}

TEST(PropertyList, WritesAndReadsBack) {
  EXPECT_EQ(propertyListText(Dictionary{{"a<b", Array{true, "6869"_hex}}}),
            "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n<dict>\n\t<key>a&lt;b</key>\n"
            "\t<array>\n\t\t<true/>\n\t\t<data>aGk=</data>\n\t</array>\n</dict>\n</plist>\n");
  // The integers are the ends of the signed and unsigned ranges. The text would change if it were
  // trimmed or its carriage return written raw, and the data lengths 0, 1 and 3 cover Base64 with
  // and without padding.
  const Value value = Array{false,    INT64_MIN,    UINT64_MAX, 0.1,          " &\r\né ", ""_hex,
                            "01"_hex, "010203"_hex, Date{-5},   Dictionary{}, Array{}};
  EXPECT_EQ(parsePropertyList(propertyListText(value).value()), value);
  for (const auto& unfit : Array{Value{}, UUID{}, "a\0"s, "\xFF", Dictionary{{1, 1}}}) {
    EXPECT_FALSE(propertyListText(unfit));
  }
}

TEST(PropertyList, ReadsWhatPeopleWriteAndTellsWhatIsWrong) {
  // White space counts inside the string but not around the integer or within the data. The CDATA
  // section keeps `<&>` as it is, and the two references give é and A.
  EXPECT_EQ(parsePropertyList(R"(<!DOCTYPE plist SYSTEM "unread.dtd"><plist><array><!-- <true/> --><dict/><string/>
      <string>&#xE9;&#65;<![CDATA[<&>]]></string><integer> 7 </integer><data> aG k= </data></array></plist>)"),
            Value(Array{Dictionary{}, "", "éA<&>", 7, "6869"_hex}));

  const std::pair<std::string, const char*> inputs[] = {
      {"\n<integer>1x</integer>", "Bad integer in line 2"},
      {"<string>&file;</string>", "Unknown entity in line 1"},
      {"<string>&#xD800;</string>", "Bad character reference in line 1"},
      {"<data>a=Gk</data>", "Bad data in line 1"},
      {"<dict><true/></dict>", "Expected <key> in line 1"},
      {"<array>", "Wrong closing tag in line 1"},
      {"<true/><true/>", "Expected </plist> in line 1"},
  };
  for (const auto& [body, expected] : inputs) {
    std::string error;
    EXPECT_FALSE(parsePropertyList("<plist>" + body + "</plist>", &error));
    EXPECT_EQ(error, expected);
  }
}

TEST(MorvaneValue, ContainersStoreCopiesAndLendTheirElements) {
  auto* dictionary = MorvaneValueCreateDictionary();
  auto* array = MorvaneValueCreateArray();
  // The low byte of 0x1FF is 0xFF, which is -1 as an `int8`.
  auto* number = MorvaneValueCreateInteger(MorvaneValueKindInt8, 0x1FF);
  EXPECT_TRUE(MorvaneDictionarySet(dictionary, MorvaneTextKey("list"), array));
  EXPECT_TRUE(MorvaneDictionaryAdd(dictionary, MorvaneIntegerKey(2), number));
  EXPECT_FALSE(MorvaneDictionaryAdd(dictionary, MorvaneIntegerKey(2), array));

  // This refers to the copy inside the dictionary, so the changes below show there and not in
  // `array`. It is lent and must not be released.
  auto* lent = MorvaneDictionaryGet(dictionary, MorvaneTextKey("list"));
  EXPECT_TRUE(MorvaneArrayAppend(lent, number));
  // The array is copied as it stands, giving [-1, [-1]]. Removing the first element then leaves
  // [[-1]], in which index 1 no longer exists.
  EXPECT_TRUE(MorvaneArrayAppend(lent, lent));
  MorvaneValueRelease(number);
  EXPECT_EQ(MorvaneValueGetKind(MorvaneArrayGet(lent, 0)), MorvaneValueKindInt8);
  EXPECT_TRUE(MorvaneArrayRemove(lent, 0));
  EXPECT_EQ(MorvaneArrayGet(lent, 1), nullptr);

  // `adoptRef` also releases the reference, so `array` must not be used afterwards.
  EXPECT_EQ(adoptRef(array), Array{});
  EXPECT_EQ(adoptRef(MorvaneDictionaryCopyKeys(dictionary)), (Array{2, "list"}));
  EXPECT_EQ(adoptRef(dictionary).description(), "{2 = -1, list = [[-1]]}");
}

TEST(MorvaneValue, GettersTellEmptyFromWrongKindAndNull) {
  Value text = "a\0b"s;
  Value data = ByteString{};
  std::size_t length = 0;
  // The C comparison stops at the zero byte; the length of 3 tells that more text follows.
  EXPECT_STREQ(MorvaneValueGetText(borrowedRef(text), &length), "a");
  EXPECT_EQ(length, 3);
  // Empty data still gives a pointer, because null means a wrong kind or a null reference.
  EXPECT_NE(MorvaneValueGetBytes(borrowedRef(data), &length), nullptr);
  EXPECT_EQ(length, 0);

  for (auto* wrong : {borrowedRef(text), MorvaneValueRef{}}) {
    std::int64_t integer = 0;
    EXPECT_FALSE(MorvaneValueGetInteger(wrong, &integer));
    EXPECT_FALSE(MorvaneValueGetBytes(wrong, &length));
    EXPECT_FALSE(MorvaneArrayAppend(wrong, borrowedRef(data)));
    EXPECT_FALSE(MorvaneDictionaryGet(wrong, MorvaneTextKey("a")));
  }
  EXPECT_EQ(MorvaneValueCreateInteger(MorvaneValueKindText, 1), nullptr);
}

/// Other threads may still be at work while a program exits and destroys its static objects.
TEST(ValueDeathTest, AbsentEntriesStayNullWhileTheProgramExits) {
  // This style runs the test program anew for the child instead of continuing from a fork.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto exitWithNulls = [] {
    // This runs after the destructors of all that is made below it.
    std::atexit([] {
      const bool areNull = Dictionary{}["absent"].description() == Value{}.description() &&
                           MorvaneValueGetKind(nullptr) == MorvaneValueKindNull;
      // `_Exit` replaces the status 2 given below, so the expected 0 also proves that the handler
      // ran.
      std::_Exit(areNull ? 0 : 1);
    });
    // The null values are used here, after the handler is registered. If they were static objects
    // with destructors, they would be gone by the time it runs.
    std::ignore = Dictionary{}["absent"];
    MorvaneValueGetKind(nullptr);
    std::exit(2);
  };
  EXPECT_EXIT(exitWithNulls(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace platform
