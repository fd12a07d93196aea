/*
 * Translates between values and JSON by way of the JSON library's own tree. Writing visits the
 * payloads recursively and dumps the resulting tree; reading parses the text first and then
 * converts the tree from the leaves up. Kinds that JSON lacks travel as objects with a single
 * tagged member, which the reader recognizes once the object's content is converted.
 */
#include "platform/value/JSON.h"

#include <boost/algorithm/hex.hpp>
#include <nlohmann/json.hpp>

namespace platform {
namespace {

using Json = nlohmann::json;

constexpr auto dataTag = "$data";
constexpr auto dateTag = "$date";
constexpr auto uuidTag = "$uuid";

struct TooDeep {};

struct JSONWriter {
  Json operator()(const Value& value) const { return std::visit(*this, value.payload()); }

  Json operator()(std::monostate) const { return nullptr; }
  // A braced pair that begins with a string is an object member to the library, so this makes an
  // object with one member.
  Json operator()(const ByteString& data) const { return {{dataTag, hexString(data)}}; }
  Json operator()(const Date& date) const { return {{dateTag, date.description()}}; }
  Json operator()(const UUID& uuid) const { return {{uuidTag, uuid.description()}}; }
  Json operator()(const auto& plain) const { return plain; }

  Json operator()(const Array& array) const {
    // A default-constructed Json is null, so an empty array needs this explicit start to be
    // written as [].
    auto json = Json::array();
    for (const auto& element : array) json.push_back((*this)(element));
    return json;
  }

  Json operator()(const Dictionary& dictionary) const {
    auto json = Json::object();
    // Keys with equal descriptions share one member, and the later entry replaces the earlier.
    for (const auto& [key, value] : dictionary) json[key.description()] = (*this)(value);
    return json;
  }

  Json operator()(const ErrorObject& error) const {
    Json json{{"domain", error.domain}, {"code", error.code}, {"description", error.description}};
    // An absent text leaves its member out instead of writing null.
    if (error.failureReason) json["failureReason"] = *error.failureReason;
    if (error.recoverySuggestion) json["recoverySuggestion"] = *error.recoverySuggestion;
    return json;
  }
};

// Returns none for an odd number of digits or a character that is not a hex digit, and the object
// then stays a dictionary.
std::optional<ByteString> dataFrom(const std::string& digits) {
  try {
    ByteString data;
    boost::algorithm::unhex(digits, std::back_inserter(data));
    return data;
  } catch (const boost::algorithm::hex_decode_error&) {
    return std::nullopt;
  }
}

// Returns none unless the tag is the only member and its text can be read. So {"$data": "0A"}
// becomes one byte of data, while {"$data": "0G"} and {"$data": "0A", "x": 1} stay dictionaries.
std::optional<Value> taggedValue(const Dictionary& object) {
  if (object.size() != 1) return std::nullopt;
  if (const auto* text = object[dataTag].get<std::string>()) return dataFrom(*text);
  if (const auto* text = object[dateTag].get<std::string>()) return Date::parse(*text);
  if (const auto* text = object[uuidTag].get<std::string>()) return UUID::parse(*text);
  return std::nullopt;
}

Value scalarFrom(const Json& json) {
  if (json.is_boolean()) return json.get<bool>();
  if (json.is_string()) return json.get<std::string>();
  if (json.is_number_float()) return json.get<double>();
  // The parser reports non-negative integers as unsigned, so the range decides:
  // 9223372036854775807 becomes `int64`, and 9223372036854775808 stays `uint64`.
  if (json.is_number_unsigned() && !std::in_range<std::int64_t>(json.get<std::uint64_t>())) {
    return json.get<std::uint64_t>();
  }
  return json.is_number() ? json.get<std::int64_t>() : Value{};
}

Value valueFrom(const Json& json, std::size_t depth) {
  // The outermost value has depth 0. The check comes before the descent, so it also bounds this
  // function's own recursion.
  if (depth > Value::deepestNesting) throw TooDeep{};
  if (json.is_array()) {
    Array array;
    for (const auto& element : json) array.push_back(valueFrom(element, depth + 1));
    return array;
  }
  if (json.is_object()) {
    Dictionary object;
    for (const auto& [key, element] : json.items()) object.set(key, valueFrom(element, depth + 1));
    // `std::move` is only a cast here: `object` is still whole while `taggedValue` looks at it,
    // and it is moved from only if no tagged value was found.
    return taggedValue(object).value_or(std::move(object));
  }
  return scalarFrom(json);
}

/// The parser's own message quotes the text, which may be a password, so only its expectation is passed on.
std::string describe(const Json::parse_error& error, std::string_view text) {
  // `error.byte` counts from 1, so the text before it has one byte less. For a brace, a line break
  // and a wrong third byte, one break precedes the error and the line is 2.
  const auto line = 1 + std::ranges::count(text.substr(0, error.byte - 1), '\n');
  const std::string message = error.what();
  const auto expectation = message.rfind("; expected ");
  return "line " + std::to_string(line) + ": syntax error" +
         (expectation != std::string::npos ? message.substr(expectation) : "");
}

}  // namespace

std::string jsonText(const Value& value, JSONStyle style) {
  // Without the replace handler, `dump` would throw on a string that is not UTF-8. An indent of -1
  // puts everything on one line.
  return JSONWriter{}(value).dump(style == JSONStyle::indented ? 2 : -1, ' ', /*ensure_ascii=*/false,
                                  Json::error_handler_t::replace);
}

std::optional<Value> parseJSON(std::string_view text, std::string* error) {
  std::string reason;
  try {
    return valueFrom(Json::parse(text, nullptr, /*allow_exceptions=*/true, /*ignore_comments=*/true), 0);
  } catch (const Json::parse_error& syntaxError) {
    reason = describe(syntaxError, text);
  } catch (const Json::out_of_range&) {
    // The parser throws this for a number such as 1e999, which a double cannot hold.
    reason = "a number is too large";
  } catch (const TooDeep&) {
    reason = "values are nested too deeply";
  }
  // Success has returned above, so the caller's `error` is written only on failure.
  if (error != nullptr) *error = std::move(reason);
  return std::nullopt;
}

}  // namespace platform
