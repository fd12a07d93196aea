#pragma once

#include "frameworks/tracewise/TqClient.h"

namespace tracewise {

/// Returns the content of `LogItemID::wifiReport`. It asks the radio, and so may block.
platform::Dictionary wifiReport(const TqDebugConfiguration& debugConfiguration);

/// Writes `items` in place of the previous collection, and returns the file. Throws `FileError`.
platform::Path writeCollection(const platform::Dictionary& items, TqCollectionConfiguration configuration);

}  // namespace tracewise
