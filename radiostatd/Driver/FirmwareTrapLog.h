#pragma once

#include "platform/base/Bytes.h"

namespace radiostatd {

/// Hands the text, up to a zero byte or the end of the block, to the crash reporter, below the header of a crash
/// report. Tells whether the log was written.
bool writeFirmwareTrapTextLog(platform::ByteView text);

}  // namespace radiostatd
