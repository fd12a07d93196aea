#pragma once

#include <map>

#include "platform/files/Watches.h"

namespace platform {

/// The files of a simulated machine. They have owners and modes, but no access is refused. A process that has ended can
/// no longer change them.
class MemoryFiles final : public Files {
 public:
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
  Token lock(const Path& path) override;
  Token watch(const Path& path, const SerialQueue& queue, Task handler) override;

 private:
  struct Node {
    FileStatus status;
    ByteString content;
  };
  struct Locks;

  /// Returns the file to write to, and creates it if it is missing.
  Node& file(const Path& path, std::uint32_t mode);

  std::map<Path, Node> nodes_;
  Watches watches_;
  std::shared_ptr<Locks> locks_;
};

}  // namespace platform
