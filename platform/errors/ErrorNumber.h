#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

/// The error numbers that drivers, the radio library and clients exchange. They are fixed and differ from the host's:
/// convert `errno` with `errorFromHost` straight after the call that failed.
namespace errors {
enum : std::int32_t {
  notPermitted = 1,
  noSuchEntry = 2,
  noSuchProcess = 3,
  inputOutput = 5,
  deviceNotConfigured = 6,
  tooBig = 7,
  noMemory = 12,
  accessDenied = 13,
  busy = 16,
  exists = 17,
  invalidArgument = 22,
  inappropriateRequest = 25,
  noSpace = 28,
  wouldBlock = 35,
  inProgress = 36,
  messageTooLong = 40,
  notSupported = 45,
  addressNotAvailable = 49,
  networkDown = 50,
  networkUnreachable = 51,
  noBufferSpace = 55,
  notConnected = 57,
  timedOut = 60,
  connectionRefused = 61,
  nameTooLong = 63,
  hostUnreachable = 65,
  poweredOff = 82,
  cancelled = 89,
  operationNotSupported = 102,
};
}  // namespace errors

/// The return codes of calls into the kernel's driver layer. As signed numbers the failures are negative.
namespace kernel {
enum : std::int32_t {
  success = 0,
  error = static_cast<std::int32_t>(0xE00002BC),
  noMemory = static_cast<std::int32_t>(0xE00002BD),
  noResources = static_cast<std::int32_t>(0xE00002BE),
  noDevice = static_cast<std::int32_t>(0xE00002C0),
  badArgument = static_cast<std::int32_t>(0xE00002C2),
  unsupported = static_cast<std::int32_t>(0xE00002C7),
  notOpen = static_cast<std::int32_t>(0xE00002CD),
  busy = static_cast<std::int32_t>(0xE00002D5),
  noSpace = static_cast<std::int32_t>(0xE00002DB),
  messageTooLarge = static_cast<std::int32_t>(0xE00002E1),
  aborted = static_cast<std::int32_t>(0xE00002EB),
};
}  // namespace kernel

std::string errorText(std::int32_t number);
const char* knownErrorText(std::int32_t number);  ///< Returns null for a number without a text.
std::string_view kernelReturnText(std::int32_t code);

/// Converts an `errno` of the host. One without a counterpart becomes `inputOutput`.
std::int32_t errorFromHost(int hostNumber);

/// Returns why the last call on this thread returned -1, as `errno` does for the host.
std::int32_t lastError();
void setLastError(std::int32_t number);

}  // namespace platform
