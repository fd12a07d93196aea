#pragma once

#include "platform/files/Files.h"
#include "platform/value/Value.h"

namespace platform {

/// Returns the JSON object in a file, or an empty one if the file is missing. If the file cannot be read or holds
/// anything else, this logs why and returns none. Use `Setting` to check the keys of a file that people edit.
std::optional<Dictionary> readConfigurationFile(const Path& path);

/// Replaces the file with indented JSON that all may read. Throws `FileError`.
void writeConfigurationFile(const Path& path, const Dictionary& content);

}  // namespace platform
