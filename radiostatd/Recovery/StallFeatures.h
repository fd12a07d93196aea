#pragma once

#include "radiostatd/Recovery/SamplePair.h"
#include "radiostatd/Recovery/StallModel.h"

namespace radiostatd {

/// The 35 inputs of the stall model, from two counter samples "DPSCS" and the study's stall notifications. What the
/// samples lack counts as 0.
WiFiStallDetectInput computeFeatures(SamplePair samples, std::span<const Message> notifications);

}  // namespace radiostatd
