/*
 * Implements the C interface to values as thin wrappers around the C++ types. A call turns its
 * reference back into a `Value`, looks for the payload it needs, and answers with a plain result,
 * a reference the caller owns, or one that points into a container. Missing payloads are handled
 * in each call, so a wrong kind ends in a refusal instead of an exception.
 */
#include <boost/mp11/algorithm.hpp>

#include "platform/value/ValueRef.h"

using namespace platform;

namespace {

// C kinds are cast to and from `Value::Kind` and serve as variant indexes, so the lists must
// agree. Comparing the last kinds catches one added to a single list; their order must be kept by
// hand.
static_assert(MorvaneValueKindError == static_cast<int>(Value::Kind::error));

MorvaneValueRef numberOfKind(MorvaneValueKind kind, const Value& number) {
  // This relies on the number kinds standing side by side, and it keeps the index below within the
  // variant, as `mp_with_index` requires.
  if (kind < MorvaneValueKindInt8 || kind > MorvaneValueKindFloat64) return nullptr;
  return boost::mp11::mp_with_index<std::variant_size_v<Value::Payload>>(kind, [&](auto index) -> MorvaneValueRef {
    using T = std::variant_alternative_t<index, Value::Payload>;
    // The lambda is compiled for every alternative, so types that are not numbers must be
    // discarded here at compile time.
    if constexpr (Number<T>) {
      if (const auto cut = number.number<T>()) return ownedRef(*cut);
    }
    return nullptr;
  });
}

// Returns whether there is a result. `out` may be null for a caller who only wants to know that,
// and it is left untouched when there is no result.
template <class T>
bool give(const std::optional<T>& result, T* out) {
  if (result && out) *out = *result;
  return result.has_value();
}

// Lends the elements without copying them, so the pointer lasts no longer than the value's present
// content. For an empty text, `none` is a zero character, so even that ends in a zero.
template <class Element>
const Element* give(std::span<const Element> elements, size_t* length) {
  static constexpr Element none{};  // An empty value needs a pointer too, because null means absent.
  if (length) *length = elements.size();
  return elements.empty() ? &none : elements.data();
}

// An empty text is not NULL and so makes a text key. As no length comes with it, a text key ends
// at its first zero byte.
Dictionary::Key keyFrom(MorvaneKey key) { return key.text ? Dictionary::Key{key.text} : key.integer; }

}  // namespace

MorvaneValueRef MorvaneValueCreateNull() { return ownedRef({}); }
MorvaneValueRef MorvaneValueCreateBoolean(bool boolean) { return ownedRef(boolean); }
MorvaneValueRef MorvaneValueCreateInteger(MorvaneValueKind kind, int64_t integer) {
  return numberOfKind(kind, integer);
}
MorvaneValueRef MorvaneValueCreateFloat(MorvaneValueKind kind, double number) { return numberOfKind(kind, number); }
MorvaneValueRef MorvaneValueCreateDate(double referenceTime) { return ownedRef(Date{referenceTime}); }
MorvaneValueRef MorvaneValueCreateArray() { return ownedRef(Array{}); }
MorvaneValueRef MorvaneValueCreateDictionary() { return ownedRef(Dictionary{}); }

MorvaneValueRef MorvaneValueCreateText(const char* text, size_t length) {
  // NULL with length 0 makes an empty text, while NULL with any other length is refused.
  return text || length == 0 ? ownedRef(std::string_view{text, length}) : nullptr;
}

MorvaneValueRef MorvaneValueCreateData(const void* bytes, size_t length) {
  return bytes || length == 0 ? ownedRef(ByteView{static_cast<const uint8_t*>(bytes), length}) : nullptr;
}

MorvaneValueRef MorvaneValueCreateUUID(const uint8_t bytes[16]) {
  // As a parameter `bytes` is only a pointer, so its own `sizeof` would be that of a pointer. The
  // view has exactly the size of a UUID, which is why the result is dereferenced without a test.
  return bytes ? ownedRef(*UUID::fromBytes({bytes, sizeof(UUID)})) : nullptr;
}

MorvaneValueRef MorvaneValueCopy(MorvaneValueRef value) { return value ? ownedRef(*valueOf(value)) : nullptr; }

// The description comes back as a text value of its own, to be read with `MorvaneValueGetText` and
// released by the caller.
MorvaneValueRef MorvaneValueCopyDescription(MorvaneValueRef value) {
  return value ? ownedRef(valueOf(value)->description()) : nullptr;
}

// Only references made by `ownedRef` may be deleted. One from `MorvaneArrayGet` points into its
// array, which destroys the element itself.
void MorvaneValueRelease(MorvaneValueRef value) { delete valueOf(value); }

MorvaneValueKind MorvaneValueGetKind(MorvaneValueRef value) {
  return static_cast<MorvaneValueKind>(valueOrNull(value).kind());
}

// NULL equals nothing, not even another NULL.
bool MorvaneValueEqual(MorvaneValueRef first, MorvaneValueRef second) {
  return first && second && *valueOf(first) == *valueOf(second);
}

bool MorvaneValueGetBoolean(MorvaneValueRef value, bool* boolean) {
  return give(valueOrNull(value).as<bool>(), boolean);
}

bool MorvaneValueGetInteger(MorvaneValueRef value, int64_t* integer) {
  return give(valueOrNull(value).number<int64_t>(), integer);
}

bool MorvaneValueGetFloat(MorvaneValueRef value, double* number) {
  return give(valueOrNull(value).number<double>(), number);
}

bool MorvaneValueGetDate(MorvaneValueRef value, double* referenceTime) {
  const auto* date = payloadOf<Date>(value);
  // The type is spelled out because it cannot be deduced from a plain double that has yet to
  // become an optional.
  return date && give<double>(date->referenceTime, referenceTime);
}

const char* MorvaneValueGetText(MorvaneValueRef value, size_t* length) {
  const auto* text = payloadOf<std::string>(value);
  return text ? give(std::span{*text}, length) : nullptr;
}

const uint8_t* MorvaneValueGetBytes(MorvaneValueRef value, size_t* length) {
  if (const auto* data = payloadOf<ByteString>(value)) return give(ByteView{*data}, length);
  if (const auto* uuid = payloadOf<UUID>(value)) return give(ByteView{uuid->bytes}, length);
  return nullptr;
}

// An error with an empty domain still gives a pointer, so NULL means only that there is no error
// object. `code` is written only when there is one.
const char* MorvaneValueGetError(MorvaneValueRef value, int64_t* code) {
  const auto* error = payloadOf<ErrorObject>(value);
  if (error && code) *code = error->code;
  return error ? error->domain.c_str() : nullptr;
}

// A result of 0 does not tell an empty container from a value that is no container.
size_t MorvaneValueGetCount(MorvaneValueRef container) {
  if (const auto* array = payloadOf<Array>(container)) return array->size();
  if (const auto* dictionary = payloadOf<Dictionary>(container)) return dictionary->size();
  return 0;
}

void MorvaneValueRemoveAll(MorvaneValueRef container) {
  if (auto* array = payloadOf<Array>(container)) array->clear();
  if (auto* dictionary = payloadOf<Dictionary>(container)) dictionary->clear();
}

// The reference points at the element itself, so changes made through it change the array. It must
// be fetched again after an append or a removal.
MorvaneValueRef MorvaneArrayGet(MorvaneValueRef array, size_t index) {
  auto* elements = payloadOf<Array>(array);
  return elements && index < elements->size() ? borrowedRef((*elements)[index]) : nullptr;
}

bool MorvaneArrayAppend(MorvaneValueRef array, MorvaneValueRef element) {
  auto* elements = payloadOf<Array>(array);
  if (!elements || !element) return false;
  elements->push_back(Value{*valueOf(element)});  // The element is copied first, because it may be the array itself.
  return true;
}

bool MorvaneArrayRemove(MorvaneValueRef array, size_t index) {
  auto* elements = payloadOf<Array>(array);
  if (!elements || index >= elements->size()) return false;
  // Later elements move down: after index 1 of three is removed, the former third element has
  // index 1. A loop that removes by index should therefore run from the end.
  elements->erase(elements->begin() + static_cast<std::ptrdiff_t>(index));
  return true;
}

MorvaneValueRef MorvaneDictionaryGet(MorvaneValueRef dictionary, MorvaneKey key) {
  auto* entries = payloadOf<Dictionary>(dictionary);
  auto* value = entries ? entries->find(keyFrom(key)) : nullptr;
  return value ? borrowedRef(*value) : nullptr;
}

bool MorvaneDictionarySet(MorvaneValueRef dictionary, MorvaneKey key, MorvaneValueRef value) {
  auto* entries = payloadOf<Dictionary>(dictionary);
  if (!entries || !value) return false;
  entries->set(keyFrom(key), *valueOf(value));
  return true;
}

// False can mean that the key is taken, but also that `dictionary` is not a dictionary or `value`
// is NULL.
bool MorvaneDictionaryAdd(MorvaneValueRef dictionary, MorvaneKey key, MorvaneValueRef value) {
  auto* entries = payloadOf<Dictionary>(dictionary);
  return entries && value && entries->add(keyFrom(key), *valueOf(value));
}

bool MorvaneDictionaryRemove(MorvaneValueRef dictionary, MorvaneKey key) {
  auto* entries = payloadOf<Dictionary>(dictionary);
  return entries && entries->remove(keyFrom(key));
}

// The array holds copies of the keys, so a caller can walk through it while removing entries from
// the dictionary.
MorvaneValueRef MorvaneDictionaryCopyKeys(MorvaneValueRef dictionary) {
  const auto* entries = payloadOf<Dictionary>(dictionary);
  if (!entries) return nullptr;
  Array keys;
  for (const auto& [key, value] : *entries) keys.push_back(key.value());
  return ownedRef(std::move(keys));
}
