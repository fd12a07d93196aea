#pragma once

#include "platform/files/Files.h"
#include "platform/value/Value.h"

namespace platform {

/// The JSON object in a file; empty when the file is missing. None, with the reason in the log, when it cannot be read
/// or holds anything else.
std::optional<Dictionary> readConfigurationFile(const Path& path);

/// The same for a file that grants something: also none when it is there and not trusted.
std::optional<Dictionary> readTrustedConfigurationFile(const Path& path);

/// Replaces the file with indented JSON that all may read. Throws `FileError`.
void writeConfigurationFile(const Path& path, const Dictionary& content);

}  // namespace platform
