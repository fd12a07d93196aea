#pragma once

#include "frameworks/radiostat/Message.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"
#include "radiostatd/Events/StudyTimeStamps.h"

/// These turn the report of a finished study into an analytics event. `additionalInfo` gives the payload's first
/// entries. Each tells whether the event was sent; the payload is built only if the machine collects that event.
namespace radiostatd {

inline constexpr std::string_view stallEventName = "morvanesys.wifi.dps.notification";
inline constexpr std::string_view dnsEventName = "morvanesys.wifi.dns.notification";
inline constexpr std::string_view slowWiFiEventName = "morvanesys.wifi.sw.notification";

/// A report that is not valid gives no event.
bool transformAndSubmitDPSMessageToEM(const Message& report, const Dictionary& additionalInfo,
                                      const StudyTimeStamps& timeStamps);
/// With these two, a report that is not valid gives an event that holds only `additionalInfo`.
bool transformAndSubmitDNSMessageToEM(const Message& report, const Dictionary& additionalInfo,
                                      const StudyTimeStamps& timeStamps);
bool transformAndSubmitSWMessageToEM(const Message& report, const Dictionary& additionalInfo = {});

}  // namespace radiostatd
