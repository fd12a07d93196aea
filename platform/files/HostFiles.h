/*
 * Offers the file system of the host through the `Files` interface, with no fields of its own.
 */
#pragma once

#include "platform/files/Files.h"

namespace platform {

/// The files of the host.
class HostFiles final : public Files {
 public:
  // A missing file gives no value, while other failures throw.
  std::optional<ByteString> read(const Path& path) override;
  std::optional<FileStatus> status(const Path& path) override;
  Path canonical(const Path& path) override;
  std::vector<std::string> list(const Path& directory) override;
  void replace(const Path& path, ByteView content, std::uint32_t mode) override;
  void create(const Path& path, ByteView content) override;
  void append(const Path& path, ByteView content, std::uint32_t mode) override;
  void rename(const Path& from, const Path& to) override;
  void remove(const Path& path) override;
  void makeDirectories(const Path& path, std::uint32_t mode) override;
  // The lock is held as long as the token lives, and waiting for it blocks the calling thread.
  Token lock(const Path& path) override;
  Token watch(const Path& path, const SerialQueue& queue, Task handler) override;
};

}  // namespace platform
