#pragma once

#include "WlanCtl/Morvane80211Get.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {

/// One typed get while it runs: the caller's arguments, and the way to the driver.
struct Query {
  const Handle& handle;
  const Binding& binding;
  std::int32_t type;
  std::int32_t index;
  void* value;
  std::uint32_t size;
  bool logsFailure = true;

  /// The caller's value; null when that is no `T`.
  template <class T>
  T* container() const {
    return platform::payloadOf<T>(static_cast<MorvaneValueRef>(value));
  }
  /// The caller's value as the buffer that it is for the types without a container.
  MutableBytes buffer(std::size_t length) const { return {static_cast<std::uint8_t*>(value), length}; }

  Reply send(MutableBytes record = {}, std::int32_t argument = 0) const {
    return transact(handle, binding, Direction::get, Request{type}, record, argument);
  }
  /// The same, for the status alone.
  std::int32_t fetch(MutableBytes record, std::int32_t argument = 0) const {
    return mappedStatus(send(record, argument).error);
  }

  std::int32_t refuseQuietly() {
    logsFailure = false;
    return kM11ParamErr;
  }
};

/// The row of a dispatch table for `type`, or null.
template <class Row, std::size_t count>
const Row* rowFor(const Row (&table)[count], std::int32_t type) {
  const auto* row = std::ranges::find(table, type, &Row::type);
  return row != std::end(table) ? row : nullptr;
}

inline bool isOneOf(std::int32_t type, std::span<const std::int32_t> types) {
  return std::ranges::count(types, type) > 0;
}

/// `bitmap` must hold `bitCount` bits.
Array numbersOfSetBits(ByteView bitmap, std::int32_t bitCount);

// Each answers the types of its tables, and gives none for any other.
std::optional<std::int32_t> getIntoBuffer(Query& query);
std::optional<std::int32_t> getAppending(Query& query);
std::optional<std::int32_t> getIntoDictionary(Query& query);

/// `Morvane80211Get`, but for the check of the handle.
std::int32_t typedGet(const Handle& handle, std::int32_t type, std::int32_t index, void* value, std::uint32_t size);

/// Whether a type refuses a `size` of 0 as not supported. For most it means nothing.
enum class Size { ignored, notZero };

}  // namespace wlanctl
