/*
 * Implements dates, dictionaries and dynamically typed values: their text forms, look-ups and
 * number conversions. Look-ups by `[]` that find nothing refer to one shared null value, so they
 * can be chained. Numbers of every width meet in `long double`, through which both comparison and
 * conversion go.
 */
#include "platform/value/Value.h"

#include <cmath>
#include <ctime>
#include <limits>
#include <ostream>

#include "platform/base/TextForm.h"

namespace platform {
namespace {

constexpr std::time_t referenceDate = 978'307'200;  // in seconds since 1970
constexpr double firstDate = -63'113'904'000;       // 0001-01-01T00:00:00Z
constexpr double lastDate = 252'423'993'599;        // 9999-12-31T23:59:59Z

// The quotes set the text "1" apart from the number 1 inside a container.
std::string elementText(const Value& element) {
  const auto* text = element.get<std::string>();
  return text ? '"' + *text + '"' : element.description();
}

std::string arrayText(const Array& array) {
  std::vector<std::string> elements;
  for (const auto& element : array) elements.push_back(elementText(element));
  return fmt::format("[{}]", fmt::join(elements, ", "));
}

}  // namespace

const Value& nullValue() {
  // The static object is a reference, so no destructor runs for the value at exit.
  static const Value& null = *new Value;
  return null;
}

std::optional<Date> Date::parse(std::string_view text) {
  std::tm fields{};
  if (!strptime(std::string{text}.c_str(), "%Y-%m-%dT%H:%M:%SZ", &fields)) return std::nullopt;
  // `timegm` takes the fields as UTC whatever the local time zone. One second into 2001-01-02
  // gives 978,393,601 - 978,307,200 = 86,401.
  const Date date{static_cast<double>(timegm(&fields) - referenceDate)};
  // The C library accepts the 31st of February and trailing text, so the result is checked by formatting it again.
  return date.description() == text ? std::optional{date} : std::nullopt;
}

std::string Date::description() const {
  // Clamping comes before the cast, which is undefined for a number like 1e300. `fmax` drops NaN
  // in favour of the first date, and `floor` takes -0.5 to the second before the reference date.
  const auto clamped = std::fmin(std::fmax(std::floor(referenceTime), firstDate), lastDate);
  const auto time = referenceDate + static_cast<std::time_t>(clamped);
  std::tm fields{};
  gmtime_r(&time, &fields);
  return fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}Z", fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday,
                     fields.tm_hour, fields.tm_min, fields.tm_sec);
}

Value Dictionary::Key::value() const { return text() ? Value{*text()} : Value{*integer()}; }

Dictionary::Dictionary(std::initializer_list<std::pair<const Key, Value>> entries) : entries_{entries} {}

const Value& Dictionary::operator[](const Key& key) const {
  const auto* value = find(key);
  return value ? *value : nullValue();
}

const Value* Dictionary::find(const Key& key) const {
  const auto entry = entries_.find(key);
  return entry != entries_.end() ? &entry->second : nullptr;
}

Value* Dictionary::find(const Key& key) { return const_cast<Value*>(std::as_const(*this).find(key)); }

void Dictionary::set(Key key, Value value) { entries_.insert_or_assign(std::move(key), std::move(value)); }
bool Dictionary::add(Key key, Value value) { return entries_.try_emplace(std::move(key), std::move(value)).second; }
bool Dictionary::remove(const Key& key) { return entries_.erase(key) != 0; }
void Dictionary::clear() { entries_.clear(); }

std::string Dictionary::description() const {
  std::vector<std::string> entries;
  for (const auto& [key, value] : entries_) entries.push_back(key.description() + " = " + elementText(value));
  return fmt::format("{{{}}}", fmt::join(entries, ", "));
}

bool Dictionary::operator==(const Dictionary& other) const { return entries_ == other.entries_; }

const Value& Value::operator[](const Dictionary::Key& key) const {
  const auto* dictionary = get<Dictionary>();
  return dictionary ? (*dictionary)[key] : nullValue();
}

std::string Value::description() const {
  return std::visit(
      Overloaded{[](std::monostate) { return std::string{"null"}; },
                 [](const ByteString& data) { return '<' + hexString(data) + '>'; },
                 [](const Array& array) { return arrayText(array); }, [](const auto& other) { return textOf(other); }},
      payload_);
}

bool Value::operator==(const Value& other) const {
  // A number never equals another kind, whose `exactNumber()` is none. In the reverse case the
  // payloads hold different alternatives.
  return isNumber() ? exactNumber() == other.exactNumber() : payload_ == other.payload_;
}

void PrintTo(const Value& value, std::ostream* out) { *out << elementText(value); }

std::optional<std::uint64_t> Value::integerBits() const {
  const auto exact = exactNumber();
  // NaN fails both comparisons, so the negated form refuses it too. The upper limit is exclusive
  // because 2^64 itself does not fit.
  if (!exact || !(*exact >= -0x1p63L && *exact < 0x1p64L)) return std::nullopt;
  // A negative number goes through `int64`, as converting it straight to unsigned is undefined:
  // -2.9 becomes -2, whose bits then survive narrowing.
  return *exact < 0 ? static_cast<std::uint64_t>(static_cast<std::int64_t>(*exact))
                    : static_cast<std::uint64_t>(*exact);
}

std::optional<long double> Value::exactNumber() const {
  // With the 53 digits of a `double`, UINT64_MAX and UINT64_MAX - 1 would compare equal.
  static_assert(std::numeric_limits<long double>::digits >= 64, "every integer must fit");
  return std::visit(
      []<class Held>([[maybe_unused]] const Held& held) -> std::optional<long double> {
        if constexpr (Number<Held>) return held;
        return std::nullopt;
      },
      payload_);
}

}  // namespace platform
