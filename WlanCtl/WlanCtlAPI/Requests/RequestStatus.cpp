/*
 * Turns raw driver errors into the codes that typed calls return, and writes the log line for
 * their failures.
 */
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"

namespace wlanctl {

std::int32_t mappedStatus(std::int32_t error) {
  switch (error) {
    case errors::operationNotSupported:
    case errors::deviceNotConfigured:
      return kM11NotSupportedErr;
    case errors::invalidArgument:
      return kM11ParamErr;
    default:
      return error;
  }
}

void logFailedRequest(std::string_view function, const Handle* handle, Request type, std::int32_t status,
                      std::source_location where) {
  // The line number is the caller's, because the header's default argument is evaluated where the
  // function is called.
  logger.log("{}:{} @[{}] ifname['{}'] IOCTL type {}/'{}' return {}", function, where.line(), LoggedTime{},
             handle != nullptr ? handle->binding()->interfaceName : "INVALID", rawValue(type),
             convertMorvane80211IOCTLToString(rawValue(type)), LoggedStatus{status});
}

}  // namespace wlanctl
