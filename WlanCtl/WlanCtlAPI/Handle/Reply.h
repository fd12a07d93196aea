#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/drvbus/Layouts.h"

namespace wlanctl {

enum class Direction { get, set };

/// The outcome of one request.
struct Reply {
  std::int32_t status = 0;  ///< The raw calls return this. It equals `error`, but is -1 for a failed ioctl.
  std::int32_t error = 0;   ///< One of `errors`, or a code of the driver.
  std::int32_t value = 0;
  std::uint32_t length = 0;  ///< The answer's length as the driver claims it. It may exceed the buffer.

  static Reply failure(std::int32_t error) { return {error, error}; }
};

/// Returns the record's data, which is empty unless the record has both an address and a length.
inline MutableBytes dataOf(const drvbus::RequestRecord& record) {
  return record.data != nullptr ? MutableBytes{static_cast<std::uint8_t*>(record.data), record.length} : MutableBytes{};
}

}  // namespace wlanctl
