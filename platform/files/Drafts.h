#pragma once

#include "platform/files/Files.h"

namespace platform {

/// `Files::replace` writes the new content under a name that begins so, and then renames it.
inline constexpr std::string_view draftPrefix = ".draft-";

/// Removes the drafts that killed processes have left. No other process may be writing to `directory`.
inline void removeDrafts(const Path& directory) {
  for (const auto& name : Files::current().list(directory)) {
    if (name.starts_with(draftPrefix)) Files::current().remove(directory / name);
  }
}

}  // namespace platform
