#pragma once

#include "frameworks/radiostat/Message.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

class InfrastructureRadio;
class MessageSource;

/// Makes the network-activity message "NWA", the fullest picture of the radio. When mandatory counters are missing
/// although the radio has been associated, it has the driver's channels searched again and fills a second message.
/// The message always comes back; with `internalError` it holds no readings.
Outcome<Message> queryNetworkActivity(MessageSource& source, InfrastructureRadio& radio);

}  // namespace radiostatd
