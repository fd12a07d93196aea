#pragma once

#include "platform/base/Bytes.h"

/// These hand the driver's dumps to the crash reporter. Each tells whether its log was written.
namespace radiostatd {

/// Writes the text, up to a zero byte or the end of the block, below the header of a crash report.
bool writeFirmwareTrapTextLog(platform::ByteView text);
bool writeFirmwareTrapBinaryLog(platform::ByteView record);
bool writeLinkQualityMetricsLog(platform::ByteView block);

}  // namespace radiostatd
