#pragma once

#include "WlanCtl/Morvane80211Get.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {

/// One running typed get: the caller's arguments and the binding that its request uses.
struct Query {
  const Handle& handle;
  const Binding& binding;
  std::int32_t type;
  std::int32_t index;
  void* value;
  std::uint32_t size;
  bool logsFailure = true;

  /// Returns the caller's value, or null if it is not a `T`.
  template <class T>
  T* container() const {
    return platform::payloadOf<T>(static_cast<MorvaneValueRef>(value));
  }
  /// Returns the caller's memory, for the types that take no container.
  MutableBytes buffer() const { return {static_cast<std::uint8_t*>(value), size}; }

  Reply send(MutableBytes record = {}, std::int32_t argument = 0) const {
    return transact(handle, binding, Direction::get, Request{type}, record, argument);
  }
  /// Sends the request and returns only its mapped status.
  std::int32_t fetch(MutableBytes record, std::int32_t argument = 0) const {
    return mappedStatus(send(record, argument).error);
  }

  std::int32_t refuseQuietly() {
    logsFailure = false;
    return kM11ParamErr;
  }
};

/// Returns the row of a dispatch table for `type`, or null.
auto rowFor(const auto& table, std::int32_t type) {
  const auto row = std::ranges::find_if(table, [type](const auto& row) { return row.type == type; });
  return row != std::end(table) ? &*row : nullptr;
}

inline bool isOneOf(std::int32_t type, std::span<const std::int32_t> types) {
  return std::ranges::count(types, type) > 0;
}

/// Describes a get whose record becomes keys of the caller's dictionary, or the entries of an array.
struct RecordRequest {
  std::int32_t type;
  RecordLayout record;
  Fill fill = Fill::zeroed;
  Fields question{};  ///< These are written from the dictionary before the record goes out.
  std::int32_t (*readRest)(RecordReader, Dictionary&) = nullptr;  ///< Reads what a table cannot express.
  bool mapsErrors = true;
};
std::int32_t getRecord(const Query& query, const RecordRequest& row, Dictionary& dictionary);

// Each of these two tables is defined in the source file of the same name.
std::span<const RecordRequest> nanRequests();
std::span<const RecordRequest> dumpRequests();

// These gets build their records themselves. The last three return the error of a failed request unmapped.
std::int32_t getTrapInfo(Query& query, Dictionary& dictionary);
std::int32_t getRoamProfile(Query& query, Dictionary& dictionary);
std::int32_t getUCMProfile(Query& query, Dictionary& dictionary);
std::int32_t getLQMSummary(Query& query, Dictionary& into);

// Each function answers the types in its tables, and returns none for any other type.
std::optional<std::int32_t> getIntoBuffer(Query& query);
std::optional<std::int32_t> getAppending(Query& query);
std::optional<std::int32_t> getIntoDictionary(Query& query);

/// Implements `Morvane80211Get` for a handle that is known not to be null.
std::int32_t typedGet(const Handle& handle, std::int32_t type, std::int32_t index, void* value, std::uint32_t size);

}  // namespace wlanctl
