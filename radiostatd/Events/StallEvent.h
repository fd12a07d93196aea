#pragma once

#include "radiostatd/Events/EventValues.h"

namespace radiostatd {

/// Adds the entries of the datapath-stall event. False, with the reason in the log, when the report is not valid.
bool addStallEvent(Dictionary& payload, const Message& report, const StudyTimeStamps& timeStamps);

}  // namespace radiostatd
