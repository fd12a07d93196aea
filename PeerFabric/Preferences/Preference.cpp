#include "PeerFabric/Preferences/Preference.h"

namespace peerlink {
namespace {

using platform::Value;
using PreferenceDefaults::EnableUserspaceP2POptions, PreferenceDefaults::InternetSharingOptions;
using OptionalAddress = std::optional<WiFiAddress>;

// Each overload leaves `value` unchanged when the stored value has another type.

void read(const Value& stored, bool& value) { value = stored.as<bool>().value_or(value); }

template <platform::Integer T>
void read(const Value& stored, T& value) {
  value = stored.integer<T>().value_or(value);
}

void read(const Value& stored, EnableUserspaceP2POptions& value) { read(stored, value.rawValue); }

void read(const Value& stored, InternetSharingOptions& value) {
  if (const auto* text = stored.get<std::string>()) value = fromText<InternetSharingOptions>(*text).value_or(value);
}

void read(const Value& stored, OptionalAddress& value) {
  if (const auto address = WiFiAddress::fromData(stored.as<ByteString>().value_or(ByteString{}))) value = address;
}

Value storedForm(std::integral auto value) { return value; }
Value storedForm(EnableUserspaceP2POptions value) { return value.rawValue; }
Value storedForm(InternetSharingOptions value) { return caseText(value); }
Value storedForm(const OptionalAddress& value) { return value ? Value{value->address} : Value{}; }

std::string shownForm(const auto& value) { return textOf(value); }
std::string shownForm(const OptionalAddress& value) { return value ? value->description() : "random"; }

}  // namespace

template <class T>
T Preference<T>::get() const {
  auto value = defaultValue_;
  if (allowOverride_) read(storage_->value(name_), value);
  return value;
}

template <class T>
void Preference<T>::set(const T& value) const {
  const auto stored = storedForm(value);
  stored.isNull() ? remove() : storage_->setValue(name_, stored);
}

template <class T>
std::string Preference<T>::description() const {
  return fmt::format("{} = {}", name_, shownForm(get()));
}

template class Preference<bool>;
template class Preference<std::uint32_t>;
template class Preference<EnableUserspaceP2POptions>;
template class Preference<InternetSharingOptions>;
template class Preference<OptionalAddress>;

}  // namespace peerlink
