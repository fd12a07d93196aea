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
/// Cut to `kind`, which must be that of a number.
MorvaneValueRef MorvaneValueCreateInteger(MorvaneValueKind kind, int64_t integer);
MorvaneValueRef MorvaneValueCreateFloat(MorvaneValueKind kind, double number);
MorvaneValueRef MorvaneValueCreateText(const char* text, size_t length);
MorvaneValueRef MorvaneValueCreateData(const void* bytes, size_t length);
/// In seconds since 2001-01-01 UTC.
MorvaneValueRef MorvaneValueCreateDate(double referenceTime);
MorvaneValueRef MorvaneValueCreateUUID(const uint8_t bytes[16]);
MorvaneValueRef MorvaneValueCreateArray(void);
MorvaneValueRef MorvaneValueCreateDictionary(void);

/// Shares nothing with `value`.
MorvaneValueRef MorvaneValueCopy(MorvaneValueRef value);
/// A text for the log.
MorvaneValueRef MorvaneValueCopyDescription(MorvaneValueRef value);
/// Only for what the caller owns.
void MorvaneValueRelease(MorvaneValueRef value);

MorvaneValueKind MorvaneValueGetKind(MorvaneValueRef value);
bool MorvaneValueEqual(MorvaneValueRef first, MorvaneValueRef second);

bool MorvaneValueGetBoolean(MorvaneValueRef value, bool* boolean);
/// These two take a number of any kind; an unsigned one beyond `int64_t` keeps its bits.
bool MorvaneValueGetInteger(MorvaneValueRef value, int64_t* integer);
bool MorvaneValueGetFloat(MorvaneValueRef value, double* number);
bool MorvaneValueGetDate(MorvaneValueRef value, double* referenceTime);
/// With a closing zero, which `length` does not count. `length` may be NULL.
const char* MorvaneValueGetText(MorvaneValueRef value, size_t* length);
/// The bytes of data or of a UUID. `length` may be NULL.
const uint8_t* MorvaneValueGetBytes(MorvaneValueRef value, size_t* length);
/// The domain of an error. `code` may be NULL.
const char* MorvaneValueGetError(MorvaneValueRef value, int64_t* code);

/// The elements of an array or the entries of a dictionary.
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
  const MorvaneKey key = {NULL, integer};
  return key;
}

MorvaneValueRef MorvaneDictionaryGet(MorvaneValueRef dictionary, MorvaneKey key);
/// Replaces what is there.
bool MorvaneDictionarySet(MorvaneValueRef dictionary, MorvaneKey key, MorvaneValueRef value);
/// Keeps what is there, and then gives false.
bool MorvaneDictionaryAdd(MorvaneValueRef dictionary, MorvaneKey key, MorvaneValueRef value);
bool MorvaneDictionaryRemove(MorvaneValueRef dictionary, MorvaneKey key);
/// An array of the keys in their order, as integers and texts.
MorvaneValueRef MorvaneDictionaryCopyKeys(MorvaneValueRef dictionary);

#ifdef __cplusplus
}
#endif
