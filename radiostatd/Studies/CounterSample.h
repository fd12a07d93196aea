#pragma once

#include "radiostatd/Sampling/MessageSource.h"

namespace radiostatd {

/// Logs the damage that the driver's latency histogram in a "NWAPS" may have.
void examinePeerMessageForIntegrity(const Message& peer);

/// Takes a counter sample "DPSCS" and stamps it. One that fails or lacks the CCA is taken once more, if the populator
/// may look for its channels again. Failures are logged and give none.
std::optional<Message> takeCounterSample(MessageSource& messages);

}  // namespace radiostatd
