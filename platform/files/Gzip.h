#pragma once

#include "platform/base/Bytes.h"

namespace platform {

/// Returns the content of a gzip file (RFC 1952) that holds `bytes`, which are at most `Files::largestFile`.
ByteString gzipped(ByteView bytes);

}  // namespace platform
