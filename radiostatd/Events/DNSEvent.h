#pragma once

#include "radiostatd/Events/EventValues.h"

namespace radiostatd {

/// Adds the entries of the DNS-symptoms event, which set the sample of the recovery decision against the last one. A
/// report that is not valid adds none.
void addDNSEvent(Dictionary& payload, const Message& report, const StudyTimeStamps& timeStamps);

}  // namespace radiostatd
