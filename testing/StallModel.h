#pragma once

#include <fstream>

#include "platform/system/Directories.h"

namespace radiostatd {

inline platform::Path installedStallModel() { return platform::resourceDirectory() / "radiostat/WiFiStallDetect.json"; }

/// Puts the shipped stall model on the current machine. The build defines `STALL_MODEL` as its source file.
inline void installStallModel() {
  std::ifstream source{STALL_MODEL};
  platform::Files::current().replace(installedStallModel(),
                                     platform::ByteString(std::istreambuf_iterator<char>{source}, {}));
}

}  // namespace radiostatd
