/*
 * Converts preferences between their C++ types and the untyped `Value` of the storage. Reading
 * starts from the default, which a `read` overload replaces when the stored value fits; writing
 * goes through `storedForm`. `expectedInsteadOf` uses both directions to find out whether a stored
 * value would be accepted. A new type must be covered by each of these overload sets and by an
 * instantiation at the end.
 */
#include "PeerFabric/Preferences/Preference.h"

namespace peerlink {
namespace {

using platform::Value;
using PreferenceDefaults::EnableUserspaceP2POptions, PreferenceDefaults::InternetSharingOptions;
using OptionalAddress = std::optional<WiFiAddress>;

// Each overload leaves `value` unchanged when the stored value has another type.

void read(const Value& stored, bool& value) { value = stored.as<bool>().value_or(value); }

// A number outside the range of `T` does not fit and is not cut down: for `std::uint32_t`, -1 and
// 0x100000001 both leave the default.
template <platform::Integer T>
void read(const Value& stored, T& value) {
  value = stored.integer<T>().value_or(value);
}

void read(const Value& stored, EnableUserspaceP2POptions& value) { read(stored, value.rawValue); }

void read(const Value& stored, InternetSharingOptions& value) {
  if (const auto* text = stored.get<std::string>()) value = fromText<InternetSharingOptions>(*text).value_or(value);
}

void read(const Value& stored, OptionalAddress& value) {
  // Assigns only a valid address, because assigning an empty result would erase the default.
  if (const auto address = WiFiAddress::fromData(stored.as<ByteString>().value_or(ByteString{}))) value = address;
}

Value storedForm(std::integral auto value) { return value; }
Value storedForm(EnableUserspaceP2POptions value) { return value.rawValue; }
Value storedForm(InternetSharingOptions value) { return caseText(value); }
Value storedForm(const OptionalAddress& value) { return value ? Value{value->address} : Value{}; }

std::string shownForm(const auto& value) { return textOf(value); }
std::string shownForm(const OptionalAddress& value) { return value ? value->description() : "random"; }

std::string_view expectedForm(bool) { return "true or false"; }
std::string_view expectedForm(std::uint32_t) { return "an integer from 0 to 4294967295"; }
std::string_view expectedForm(EnableUserspaceP2POptions) { return "a sum of option bits"; }
std::string_view expectedForm(InternetSharingOptions) { return R"("off", "debug" or "policyBased")"; }
std::string_view expectedForm(const OptionalAddress&) { return R"(six bytes, as in {"$data": "020000000001"})"; }

}  // namespace

template <class T>
T Preference<T>::get() const {
  auto value = defaultValue_;
  if (allowOverride_) read(storage_->value(name_), value);
  return value;
}

template <class T>
std::string_view Preference<T>::expectedInsteadOf(const Value& stored) const {
  // Reads into a copy of the default and converts back. A rejected value leaves the default, which
  // then differs from `stored`: for `nan`, the text "false" leaves true, and true is not equal to
  // "false". Null means that nothing is stored, so it is accepted.
  auto value = defaultValue_;
  read(stored, value);
  return stored.isNull() || stored == storedForm(value) ? "" : expectedForm(value);
}

template <class T>
void Preference<T>::set(const T& value) const {
  const auto stored = storedForm(value);
  // An address of none has null as its stored form, so setting it removes the key instead of
  // storing a null.
  stored.isNull() ? remove() : storage_->setValue(name_, stored);
}

template <class T>
std::string Preference<T>::description() const {
  return fmt::format("{} = {}", name_, shownForm(get()));
}

// The members are defined in this file, so a type that is not instantiated here fails to link.
template class Preference<bool>;
template class Preference<std::uint32_t>;
template class Preference<EnableUserspaceP2POptions>;
template class Preference<InternetSharingOptions>;
template class Preference<OptionalAddress>;

}  // namespace peerlink
