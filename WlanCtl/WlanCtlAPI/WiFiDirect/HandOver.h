#pragma once

#include <cstdlib>

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "platform/value/ValueRef.h"

/// These functions end the exported Wi-Fi Direct calls: they write the output and return 1, or return 0 if `make`
/// throws.
namespace wlanctl {

/// A null result of `make` also counts as a failure.
template <class F>
int handOver(MorvaneValueRef* output, F make) {
  const auto status = exported([&]() -> std::int32_t {
    platform::Value value = make();
    if (output == nullptr || value.isNull()) return kM11ParamErr;
    *output = platform::ownedRef(std::move(value));
    return 0;
  });
  return status == 0;
}

/// The output is allocated with `malloc`.
template <class F>
int handOver(std::uint8_t** output, F make) {
  const auto status = exported([&]() -> std::int32_t {
    demand(output != nullptr);
    const ByteString bytes = make();
    auto* memory = static_cast<std::uint8_t*>(std::malloc(bytes.size()));
    if (memory == nullptr) return kM11NoMemoryErr;
    std::ranges::copy(bytes, memory);
    *output = memory;
    return 0;
  });
  return status == 0;
}

/// The output goes into the caller's buffer. This is for results of a fixed size.
template <class F>
int fillBuffer(std::uint8_t* buffer, F make) {
  const auto status = exported([&] {
    demand(buffer != nullptr);
    std::ranges::copy(make(), buffer);
    return 0;
  });
  return status == 0;
}

/// The output is what `read` makes of the caller's bytes.
template <class F>
int handOverParsed(const void* bytes, std::size_t length, MorvaneValueRef* output, F read) {
  return handOver(output, [&] { return read(demanded(static_cast<const std::uint8_t*>(bytes), length)); });
}

}  // namespace wlanctl
