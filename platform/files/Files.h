#pragma once

#include <filesystem>
#include <memory>
#include <stdexcept>

#include "platform/base/Bytes.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/SerialQueue.h"

namespace platform {

using Path = std::filesystem::path;

/// A file operation that failed, with its number of `platform::errors`.
class FileError : public std::runtime_error {
 public:
  FileError(std::int32_t number, const Path& path)
      : std::runtime_error{path.string() + ": " + errorText(number)}, number{number} {}

  const std::int32_t number;
};

/// Names a file of the host itself, whatever path leads to it.
struct FileIdentity {
  std::uint64_t device = 0;
  std::uint64_t inode = 0;

  bool operator==(const FileIdentity&) const = default;
};

struct FileStatus {
  std::uint32_t ownerID = 0;
  std::uint32_t mode = 0;  ///< The permission bits.
  bool isDirectory = false;
  std::uint64_t size = 0;
  FileIdentity identity;  ///< It is zero in a simulation.
};

/// The files of one machine: those of the host, or in a simulation a tree in memory that outlives processes. Any thread
/// may call. Failures throw `FileError`; a missing file is not a failure and gives none.
class Files {
 public:
  /// A lock or a watch, which lasts until it is released or its process ends.
  using Token = std::shared_ptr<void>;

  static constexpr std::uint32_t privateFile = 0600;
  static constexpr std::uint32_t publicFile = 0644;
  static constexpr std::uint32_t privateDirectory = 0700;
  static constexpr std::uint32_t publicDirectory = 0755;
  static constexpr std::size_t largestFile = 64 << 20;  ///< `read` refuses larger files.
  static constexpr std::string_view draftPrefix = ".draft-";

  virtual ~Files() = default;

  static Files& current() { return World::current().isSimulated() ? inMemory() : onHost(); }
  /// Returns the host's files in a simulation too, and takes no lock.
  static Files& onHost();

  virtual std::optional<ByteString> read(const Path& path) = 0;
  virtual std::optional<FileStatus> status(const Path& path) = 0;
  /// Returns the absolute path without links and relative parts. Here a missing file is a failure.
  virtual Path canonical(const Path& path) = 0;
  /// Returns the sorted names in a directory. A missing directory has none.
  virtual std::vector<std::string> list(const Path& directory) = 0;

  /// Replaces a file atomically: after a crash it is either the old or the new one. The new content is written under a
  /// name that begins with `draftPrefix`, and then renamed. This method, `append`, `lock` and `watch` create missing
  /// directories as public ones.
  virtual void replace(const Path& path, ByteView content, std::uint32_t mode = publicFile) = 0;
  /// Makes a new private file in a directory that exists. It throws `errors::exists` if anything has the name already,
  /// even a link, so it is safe in a directory that others can write.
  virtual void create(const Path& path, ByteView content) = 0;
  /// The appends of two processes are never interleaved. `mode` applies only to a new file.
  virtual void append(const Path& path, ByteView content, std::uint32_t mode = publicFile) = 0;
  /// Gives a file another name in its directory, and replaces the file that has that name already.
  virtual void rename(const Path& from, const Path& to) = 0;
  virtual void remove(const Path& path) = 0;
  /// Removes the drafts that killed processes have left. No other process may be writing to `directory`.
  void removeDrafts(const Path& directory) {
    for (const auto& name : list(directory)) {
      if (name.starts_with(draftPrefix)) remove(directory / name);
    }
  }
  /// `mode` applies only to the last directory, and only if it is new.
  virtual void makeDirectories(const Path& path, std::uint32_t mode = publicDirectory) = 0;

  /// Waits until nobody else holds the lock that the file at `path` stands for. Never replace that file.
  virtual Token lock(const Path& path) = 0;

  /// Calls `handler` after the file was written, replaced or removed; changes close together may become one call. Once
  /// the token is released on `queue`, the handler is never called again.
  virtual Token watch(const Path& path, const SerialQueue& queue, Task handler) = 0;

 private:
  static Files& inMemory();
};

}  // namespace platform
