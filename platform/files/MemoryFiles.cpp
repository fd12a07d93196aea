#include "platform/files/MemoryFiles.h"

#include <set>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Condition.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

FileStatus newStatus(std::uint32_t mode, bool isDirectory) {
  return {Process::current().identity().userID, mode, isDirectory};
}

bool mayWrite() { return !Process::current().hasEnded(); }

}  // namespace

struct MemoryFiles::Locks {
  std::mutex mutex;
  Condition released;
  std::set<Path> held;
};

std::optional<ByteString> MemoryFiles::read(const Path& path) {
  const auto node = nodes_.find(path);
  if (node == nodes_.end()) return std::nullopt;
  if (node->second.status.isDirectory) throw FileError{errors::invalidArgument, path};
  return node->second.content;
}

std::optional<FileStatus> MemoryFiles::status(const Path& path) {
  const auto node = nodes_.find(path);
  if (node == nodes_.end()) return std::nullopt;
  auto status = node->second.status;
  status.size = node->second.content.size();
  return status;
}

Path MemoryFiles::canonical(const Path& path) {
  auto resolved = ("/" / path / "").lexically_normal().parent_path();
  if (resolved.has_relative_path() && !nodes_.contains(resolved)) throw FileError{errors::noSuchEntry, path};
  return resolved;
}

std::vector<std::string> MemoryFiles::list(const Path& directory) {
  std::vector<std::string> names;
  for (const auto& [path, node] : nodes_) {
    if (path.parent_path() == directory) names.push_back(path.filename());
  }
  return names;
}

void MemoryFiles::replace(const Path& path, ByteView content, std::uint32_t mode) {
  if (!mayWrite()) return;
  if (EdgeFaults::strikes(EdgeFault::fileWriteFails)) throw FileError{errors::noSpace, path};
  file(path, mode) = {newStatus(mode, false), copyOf(content)};
  watches_.announceChange(path);
  if (EdgeFaults::strikes(EdgeFault::fileWriteIsCut)) throw FileError{errors::inputOutput, path};
}

void MemoryFiles::create(const Path& path, ByteView content) {
  canonical(path.parent_path());  // This throws if the directory is missing.
  if (nodes_.contains(path)) throw FileError{errors::exists, path};
  replace(path, content, privateFile);
}

void MemoryFiles::append(const Path& path, ByteView content, std::uint32_t mode) {
  if (!mayWrite()) return;
  const bool needsRoom = !content.empty();
  if (needsRoom && EdgeFaults::strikes(EdgeFault::fileWriteFails)) throw FileError{errors::noSpace, path};
  const bool isCut = needsRoom && EdgeFaults::strikes(EdgeFault::fileWriteIsCut);
  platform::append(file(path, mode).content, isCut ? content.first(content.size() / 2) : content);
  watches_.announceChange(path);
  if (isCut) throw FileError{errors::noSpace, path};
}

void MemoryFiles::rename(const Path& from, const Path& to) {
  if (!mayWrite()) return;
  if (EdgeFaults::strikes(EdgeFault::fileWriteFails)) throw FileError{errors::noSpace, to};
  auto node = nodes_.extract(from);
  if (!node) throw FileError{errors::noSuchEntry, to};
  nodes_.insert_or_assign(to, std::move(node.mapped()));
  watches_.announceChange(from);
  watches_.announceChange(to);
}

void MemoryFiles::remove(const Path& path) {
  if (mayWrite() && nodes_.erase(path) != 0) watches_.announceChange(path);
}

void MemoryFiles::makeDirectories(const Path& path, std::uint32_t mode) {
  if (!path.has_relative_path()) return;
  makeDirectories(path.parent_path(), publicDirectory);
  const auto& node = nodes_.try_emplace(path, Node{newStatus(mode, true)}).first->second;
  if (!node.status.isDirectory) throw FileError{errors::exists, path};
}

Files::Token MemoryFiles::lock(const Path& path) {
  file(path, privateFile);
  if (!locks_) locks_ = std::make_shared<Locks>();
  std::unique_lock guard{locks_->mutex};
  locks_->released.wait(guard, [&] { return locks_->held.insert(path).second; });
  return {locks_.get(), [locks = locks_, path](void*) {
            locks->held.erase(path);
            locks->released.notifyAll();
          }};
}

Files::Token MemoryFiles::watch(const Path& path, const SerialQueue& queue, Task handler) {
  makeDirectories(path.parent_path(), publicDirectory);
  return watches_.add(path, queue, std::move(handler));
}

MemoryFiles::Node& MemoryFiles::file(const Path& path, std::uint32_t mode) {
  makeDirectories(path.parent_path(), publicDirectory);
  auto& node = nodes_.try_emplace(path, Node{newStatus(mode, false)}).first->second;
  if (node.status.isDirectory) throw FileError{errors::invalidArgument, path};
  return node;
}

}  // namespace platform
