#pragma once

#include "platform/value/MorvaneValue.h"
#include "platform/value/Value.h"

/// These functions convert between a `Value` and the reference that C sees, which is simply its address.
namespace platform {

/// Returns null for a null reference.
inline Value* valueOf(MorvaneValueRef reference) { return reinterpret_cast<Value*>(reference); }

/// Returns a null value for a null reference.
inline const Value& valueOrNull(MorvaneValueRef reference) { return reference ? *valueOf(reference) : nullValue(); }

/// Returns null for a null reference or a value that is not a `T`: `payloadOf<Dictionary>(result)`.
template <class T>
T* payloadOf(MorvaneValueRef reference) {
  return reference ? valueOf(reference)->get<T>() : nullptr;
}

/// Lends `value`; the receiver must not release it.
inline MorvaneValueRef borrowedRef(Value& value) { return reinterpret_cast<MorvaneValueRef>(&value); }

/// Hands `value` to a receiver who releases it.
inline MorvaneValueRef ownedRef(Value value) { return borrowedRef(*new Value(std::move(value))); }

/// Takes over what a "Create" or "Copy" call gave; a null reference becomes null.
inline Value adoptRef(MorvaneValueRef reference) {
  Value value = reference ? std::move(*valueOf(reference)) : Value{};
  MorvaneValueRelease(reference);
  return value;
}

}  // namespace platform
