#pragma once

#include "frameworks/tracewise/TqClient.h"
#include "platform/radioport/JoinedNetwork.h"

namespace tracewise {

/// Tells whether `network` fails one of the six tests for a weakness.
bool hasWeakness(const platform::radioport::JoinedNetwork& network, TestID test);

/// Returns the names of all weaknesses that `network` has.
platform::Array weaknessNames(const platform::radioport::JoinedNetwork& network);

}  // namespace tracewise
