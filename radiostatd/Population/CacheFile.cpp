/*
 * Reads, writes and removes one archived value in the daemon's temporary directory. Each public
 * method passes its work to `withPath`, which finds the path and turns a file error into a log
 * entry and a false result.
 */
#include "radiostatd/Population/CacheFile.h"

#include "platform/sandbox/UserDirectories.h"

namespace radiostatd {

// The result stays false when the status cannot be had.
bool CacheFile::exists() const {
  bool exists = false;
  withPath([&](const Path& path) { exists = Files::current().status(path).has_value(); });
  return exists;
}

Value CacheFile::read() const {
  Value value;
  withPath([&](const Path& path) {
    const auto bytes = Files::current().read(path);
    if (!bytes) return logger.log("unpersist {} file not available", name_);
    // The permitted kinds cover nested values too, so the kind of the outermost one needs a check
    // of its own.
    if (auto stored = unarchive(*bytes, kinds_); stored && stored->kind() == root_) {
      value = std::move(*stored);
      return;
    }
    logger.logError("Failed to unarchive {}", name_);
    Files::current().rename(path, path.string() + ".damaged");
  });
  return value;
}

bool CacheFile::write(const Value& value) const {
  return withPath([&](const Path& path) { Files::current().replace(path, archive(value), Files::privateFile); });
}

void CacheFile::remove() const {
  if (withPath([](const Path& path) { Files::current().remove(path); })) {
    logger.logDebug("RSCountertaperMessagePopulator _removePersistenceFile successful or does not exist {}", name_);
  }
}

// The directory is looked up within the try block, so a file error from there is handled like one
// from the operation.
bool CacheFile::withPath(const std::function<void(const Path&)>& operation) const {
  try {
    operation(userTemporaryDirectory(daemonIdentifier) / name_);
    return true;
  } catch (const FileError& error) {
    logger.logError("Cache file {}: {}", name_, error.what());
    return false;
  }
}

}  // namespace radiostatd
