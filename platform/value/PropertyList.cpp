/*
 * Converts between a `Value` tree and an XML property list. The writer walks the tree recursively
 * and appends indented lines; the reader is a recursive descent parser that keeps a view of the
 * unread text and consumes it from the front. Both throw `Failure` on trouble, and the two public
 * functions at the end turn that into an empty optional. The reader is made outside the `try`
 * block there, so its unread length still tells where parsing stopped.
 */
#include "platform/value/PropertyList.h"

#include <charconv>

#include <boost/algorithm/string/trim.hpp>
#include <fmt/format.h>
#include <openssl/evp.h>
#include <unicode/unistr.h>

#include "platform/text/Unicode.h"

namespace platform {
namespace {

constexpr std::string_view whiteSpace = " \t\r\n";
// The writer searches this table by character and the reader by name. A carriage return is written
// as a reference because XML parsers turn a raw one into a line feed.
constexpr std::pair<std::string_view, char> entities[] = {
    {"amp", '&'}, {"lt", '<'}, {"gt", '>'}, {"quot", '"'}, {"apos", '\''}, {"#13", '\r'},
};

// Each reason is a string literal, so the pointer stays valid while the exception travels.
struct Failure {
  const char* reason;
};

void require(bool holds, const char* reason) {
  if (!holds) throw Failure{reason};
}

template <class T>
T required(std::optional<T> value, const char* reason) {
  require(value.has_value(), reason);
  return *std::move(value);
}

bool isWhiteSpace(char character) { return whiteSpace.find(character) != std::string_view::npos; }

std::string escaped(std::string_view text) {
  require(isValidUTF8(text), "not UTF-8");
  std::string result;
  for (const char character : text) {
    // Without the cast, the bytes of a multi-byte character would be negative where `char` is
    // signed, and "é" would count as control characters.
    require(static_cast<std::uint8_t>(character) >= ' ' || isWhiteSpace(character), "control character");
    const auto* entity = std::ranges::find(entities, character, [](const auto& known) { return known.second; });
    result += entity != std::end(entities) ? fmt::format("&{};", entity->first) : std::string{character};
  }
  return result;
}

std::string base64(ByteView data) {
  ByteString text(data.size() / 3 * 4 + 5);  // The extra bytes are for the last group and a terminating zero.
  // The returned length leaves out the terminating zero. Three bytes of data reserve 9 characters
  // and keep 4.
  text.resize(EVP_EncodeBlock(text.data(), data.data(), static_cast<int>(data.size())));
  return std::string{asText(text)};
}

std::optional<ByteString> fromBase64(std::string text) {
  std::erase_if(text, isWhiteSpace);
  // Counts the characters from the first `=` to the end, or 0 without one. All of them must be
  // `=`, so "a=Gk" gives 3 and is refused.
  const auto padding = text.size() - std::min(text.find('='), text.size());
  if (padding > 2 || !text.ends_with(std::string(padding, '='))) return std::nullopt;
  ByteString data(text.size());
  const int length = EVP_DecodeBlock(data.data(), asBytes(text).data(), static_cast<int>(text.size()));
  // A failed decoding returns -1, which is below any padding; `cmp_less` keeps the sign in this
  // mixed comparison. Padding is decoded as zero bytes, so "aGk=" gives 3 bytes, of which the last
  // is cut off.
  if (std::cmp_less(length, padding)) return std::nullopt;
  data.resize(length - padding);
  return data;
}

template <class T>
std::optional<T> numberFrom(std::string_view text, auto... base) {
  T number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base...);
  // The number must fill the whole text: "1x" and an empty text give none. White space is not
  // skipped either, so callers trim first.
  return error == std::errc{} && end == text.data() + text.size() ? std::optional{number} : std::nullopt;
}

class PropertyListWriter {
 public:
  std::string document(const Value& value) {
    line(R"(<?xml version="1.0" encoding="UTF-8"?>)");
    line(R"(<plist version="1.0">)");
    write(value);
    line("</plist>");
    return std::move(text_);
  }

 private:
  void write(const Value& value) {
    // `Integer` excludes `bool`, so a Boolean never becomes a number. Kinds without a lambda of
    // their own reach the last one and end the whole document.
    std::visit(Overloaded{[&](const bool& boolean) { line(boolean ? "<true/>" : "<false/>"); },
                          [&](const Integer auto& integer) { element("integer", fmt::to_string(integer)); },
                          [&](const std::floating_point auto& real) { element("real", fmt::to_string(real)); },
                          [&](const std::string& text) { element("string", escaped(text)); },
                          [&](const ByteString& data) { element("data", base64(data)); },
                          [&](const Date& date) { element("date", date.description()); },
                          [&](const Array& array) { writeArray(array); },
                          [&](const Dictionary& dictionary) { writeDictionary(dictionary); },
                          [](const auto&) { throw Failure{"unsupported kind"}; }},
               value.payload());
  }

  void writeArray(const Array& array) {
    line("<array>");
    ++depth_;
    for (const auto& value : array) write(value);
    --depth_;
    line("</array>");
  }

  void writeDictionary(const Dictionary& dictionary) {
    line("<dict>");
    ++depth_;
    for (const auto& [key, value] : dictionary) {
      // `text()` is null for an integer key, so this has to come before the dereference below.
      require(key.text(), "integer key");
      element("key", escaped(*key.text()));
      write(value);
    }
    --depth_;
    line("</dict>");
  }

  void element(std::string_view name, std::string_view content) { line(fmt::format("<{0}>{1}</{0}>", name, content)); }
  void line(std::string_view content) { text_.append(depth_, '\t').append(content) += '\n'; }

  std::string text_;
  // Counts the open containers, which `line` turns into tabs. `<plist>` does not count, so the
  // outermost value is not indented.
  std::size_t depth_ = 0;
};

/// Reads as much of XML as property lists use.
class PropertyListReader {
 public:
  // The text is not copied and must outlive the reader, since tags and `rest_` point into it.
  explicit PropertyListReader(std::string_view text) : rest_{text} {}

  Value document() {
    skip("\xEF\xBB\xBF");  // a byte order mark
    const auto root = open();
    require(root.name == "plist" && !root.isEmpty, "Expected <plist>");
    auto result = value(0);
    require(closes(root), "Expected </plist>");
    skipFiller();
    require(rest_.empty(), "Text after </plist>");
    return result;
  }

  std::size_t bytesLeft() const { return rest_.size(); }

 private:
  struct Tag {
    std::string_view name;
    bool isEmpty;  ///< `<name/>`
  };

  Value value(std::size_t depth) {
    // The depth is the number of containers around a value: with a limit of 64, a number inside 64
    // arrays passes and one inside 65 fails. This bounds the recursion for any input.
    require(depth <= Value::deepestNesting, "Nested too deeply");
    const auto tag = open();
    // White space belongs to a string, so it is returned before the trimming that the other
    // scalars get.
    if (tag.name == "string") return content(tag);
    if (tag.name == "array") return array(tag, depth + 1);
    if (tag.name == "dict") return dictionary(tag, depth + 1);
    return scalar(tag.name, boost::trim_copy_if(content(tag), isWhiteSpace));
  }

  Array array(const Tag& tag, std::size_t depth) {
    Array elements;
    while (!closes(tag)) elements.push_back(value(depth));
    return elements;
  }

  Dictionary dictionary(const Tag& tag, std::size_t depth) {
    Dictionary entries;
    while (!closes(tag)) {
      const auto keyTag = open();
      require(keyTag.name == "key", "Expected <key>");
      // The key is read in a statement of its own because the order in which call arguments are
      // evaluated is unspecified. When a key repeats, the last value wins.
      auto key = content(keyTag);
      entries.set(std::move(key), value(depth));
    }
    return entries;
  }

  static Value scalar(std::string_view name, const std::string& text) {
    if ((name == "true" || name == "false") && text.empty()) return name == "true";
    if (name == "real") return required(numberFrom<double>(text), "Bad real number");
    if (name == "date") return required(Date::parse(text), "Bad date");
    if (name == "data") return required(fromBase64(text), "Bad data");
    require(name == "integer", "Unknown element");
    // Numbers from 2^63 on overflow here and are tried as unsigned. Those below the `int64` range
    // fail both times, as the unsigned parse takes no minus sign.
    if (const auto integer = numberFrom<std::int64_t>(text)) return *integer;
    return required(numberFrom<std::uint64_t>(text), "Bad integer");
  }

  std::string content(const Tag& tag) {
    std::string text;
    while (!tag.isEmpty && !skipEndOf(tag)) {
      if (skip("<![CDATA[")) {
        text += upTo("]]>");
      } else if (skip("&")) {
        text += entity(upTo(";"));
      } else {
        // The end tag and CDATA were tried above, so a `<` here starts a child element or a
        // comment, which scalars and keys may not contain.
        require(!rest_.empty() && !rest_.starts_with('<'), "Expected a closing tag");
        text += rest_.front();
        rest_.remove_prefix(1);
      }
    }
    require(isValidUTF8(text), "Not UTF-8");
    return text;
  }

  static std::string entity(std::string_view name) {
    for (const auto& [known, character] : entities) {
      if (name == known) return {character};
    }
    require(name.starts_with('#'), "Unknown entity");
    const bool isHex = name.starts_with("#x");
    // A malformed number becomes 0 and is refused together with a real zero. `&#xE9;` is read as
    // 233 in base 16; the next check also refuses surrogates such as D800.
    const auto codePoint = numberFrom<UChar32>(name.substr(isHex ? 2 : 1), isHex ? 16 : 10).value_or(0);
    require(codePoint > 0 && U_IS_UNICODE_CHAR(codePoint), "Bad character reference");
    std::string text;
    return icu::UnicodeString{codePoint}.toUTF8String(text);
  }

  Tag open() {
    skipFiller();
    require(skip("<"), "Expected an element");
    const auto inside = upTo(">");
    return {inside.substr(0, inside.find_first_of(" \t\r\n/")), inside.ends_with('/')};
  }

  // A true result has consumed the end tag, if there is one, so container loops stop at the first.
  // False leaves `rest_` at the next child.
  bool closes(const Tag& tag) {
    skipFiller();
    return tag.isEmpty || skipEndOf(tag);
  }

  bool skipEndOf(const Tag& tag) {
    if (!skip("</")) return false;
    // There is no way back once `</` is consumed, so another name is an error rather than a false
    // result.
    require(upTo(">") == tag.name, "Wrong closing tag");
    return true;
  }

  /// Skips white space, comments and declarations.
  void skipFiller() {
    while (true) {
      rest_.remove_prefix(std::min(rest_.find_first_not_of(whiteSpace), rest_.size()));
      if (skip("<!--")) {
        upTo("-->");
      } else if (skip("<?") || skip("<!DOCTYPE")) {
        upTo(">");
      } else {
        return;
      }
    }
  }

  bool skip(std::string_view prefix) {
    const bool isThere = rest_.starts_with(prefix);
    if (isThere) rest_.remove_prefix(prefix.size());
    return isThere;
  }

  /// This consumes `end` too.
  std::string_view upTo(std::string_view end) {
    const auto length = rest_.find(end);
    require(length != std::string_view::npos, "Unexpected end");
    // `exchange` moves `rest_` past `end` and yields the old view, from which the part before
    // `end` is cut.
    return std::exchange(rest_, rest_.substr(length + end.size())).substr(0, length);
  }

  std::string_view rest_;
};

}  // namespace

std::optional<std::string> propertyListText(const Value& value) {
  try {
    return PropertyListWriter{}.document(value);
  } catch (const Failure&) {
    return std::nullopt;
  }
}

std::optional<Value> parsePropertyList(std::string_view text, std::string* error) {
  PropertyListReader reader{text};
  try {
    return reader.document();
  } catch (const Failure& failure) {
    // The line is the one where reading stopped. A bad integer is noticed after its end tag, so
    // that tag's line is reported.
    const auto consumed = text.substr(0, text.size() - reader.bytesLeft());
    if (error) *error = fmt::format("{} in line {}", failure.reason, std::ranges::count(consumed, '\n') + 1);
    return std::nullopt;
  }
}

}  // namespace platform
