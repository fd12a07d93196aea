#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/// Object values for callers in C. What a call named "Create" or "Copy" gives, the caller owns and releases. What a
/// call named "Get" gives is borrowed: it lasts until its container changes or is released. Containers store copies,
/// so arguments stay the caller's. Where a value is NULL or of another kind, a call gives NULL, false or 0.
typedef struct MorvaneValue* MorvaneValueRef;

typedef enum {
  MorvaneValueKindNull,
  MorvaneValueKindBoolean,
  MorvaneValueKindInt8,
  MorvaneValueKindInt16,
  MorvaneValueKindInt32,
  MorvaneValueKindInt64,
  MorvaneValueKindUInt8,
  MorvaneValueKindUInt16,
  MorvaneValueKindUInt32,
  MorvaneValueKindUInt64,
  MorvaneValueKindFloat32,
  MorvaneValueKindFloat64,
  MorvaneValueKindText,
  MorvaneValueKindData,
  MorvaneValueKindDate,
  MorvaneValueKindUUID,
  MorvaneValueKindArray,
  MorvaneValueKindDictionary,
  MorvaneValueKindError,
} MorvaneValueKind;

MorvaneValueRef MorvaneValueCreateNull(void);
MorvaneValueRef MorvaneValueCreateBoolean(bool boolean);
/// The value is truncated to `kind`, which must be a kind of number.
MorvaneValueRef MorvaneValueCreateInteger(MorvaneValueKind kind, int64_t integer);
MorvaneValueRef MorvaneValueCreateFloat(MorvaneValueKind kind, double number);
MorvaneValueRef MorvaneValueCreateText(const char* text, size_t length);
MorvaneValueRef MorvaneValueCreateData(const void* bytes, size_t length);
/// The time is in seconds since 2001-01-01 UTC.
MorvaneValueRef MorvaneValueCreateDate(double referenceTime);
MorvaneValueRef MorvaneValueCreateUUID(const uint8_t bytes[16]);
MorvaneValueRef MorvaneValueCreateArray(void);
MorvaneValueRef MorvaneValueCreateDictionary(void);

/// Returns a deep copy of `value`.
MorvaneValueRef MorvaneValueCopy(MorvaneValueRef value);
/// Returns a text for the log.
MorvaneValueRef MorvaneValueCopyDescription(MorvaneValueRef value);
/// Releases a value that the caller owns. A borrowed value must not be released.
void MorvaneValueRelease(MorvaneValueRef value);

MorvaneValueKind MorvaneValueGetKind(MorvaneValueRef value);
bool MorvaneValueEqual(MorvaneValueRef first, MorvaneValueRef second);

bool MorvaneValueGetBoolean(MorvaneValueRef value, bool* boolean);
/// These two take a number of any kind; an unsigned one beyond `int64_t` keeps its bits.
bool MorvaneValueGetInteger(MorvaneValueRef value, int64_t* integer);
bool MorvaneValueGetFloat(MorvaneValueRef value, double* number);
bool MorvaneValueGetDate(MorvaneValueRef value, double* referenceTime);
/// The text ends in a zero, which `length` does not count. `length` may be NULL.
const char* MorvaneValueGetText(MorvaneValueRef value, size_t* length);
/// Returns the bytes of data or of a UUID. `length` may be NULL.
const uint8_t* MorvaneValueGetBytes(MorvaneValueRef value, size_t* length);
/// Returns the domain of an error. `code` may be NULL.
const char* MorvaneValueGetError(MorvaneValueRef value, int64_t* code);

/// Counts the elements of an array or the entries of a dictionary.
size_t MorvaneValueGetCount(MorvaneValueRef container);
void MorvaneValueRemoveAll(MorvaneValueRef container);

MorvaneValueRef MorvaneArrayGet(MorvaneValueRef array, size_t index);
bool MorvaneArrayAppend(MorvaneValueRef array, MorvaneValueRef element);
bool MorvaneArrayRemove(MorvaneValueRef array, size_t index);

/// A key of a dictionary: `text`, or `integer` when that is NULL.
typedef struct {
  const char* text;
  int64_t integer;
} MorvaneKey;

static inline MorvaneKey MorvaneTextKey(const char* text) {
  const MorvaneKey key = {text, 0};
  return key;
}
static inline MorvaneKey MorvaneIntegerKey(int64_t integer) {
  const MorvaneKey key = {NULL, integer};  // NOLINT(modernize-use-nullptr): C reads this header too.
  return key;
}

MorvaneValueRef MorvaneDictionaryGet(MorvaneValueRef dictionary, MorvaneKey key);
/// Replaces an existing entry.
bool MorvaneDictionarySet(MorvaneValueRef dictionary, MorvaneKey key, MorvaneValueRef value);
/// Keeps an existing entry, and returns false if there is one.
bool MorvaneDictionaryAdd(MorvaneValueRef dictionary, MorvaneKey key, MorvaneValueRef value);
bool MorvaneDictionaryRemove(MorvaneValueRef dictionary, MorvaneKey key);
/// Returns an array of the keys in their order, as integers and texts.
MorvaneValueRef MorvaneDictionaryCopyKeys(MorvaneValueRef dictionary);

#ifdef __cplusplus
}
#endif
