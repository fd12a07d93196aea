/*
 * Simulates a file system with one map from full paths to status and content, which all processes
 * of a machine share. A change passes through the same steps in most writing methods: a process
 * that has ended is ignored, an injected fault may throw, the node is changed, and the watches of
 * the path are told. File locks are kept apart from the map, as a set of held paths.
 */
#include <map>
#include <set>

#include "platform/errors/ErrorNumber.h"
#include "platform/files/Watches.h"
#include "platform/queue/Condition.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

// The owner is the process that is calling. The size is not set here, because `status` takes it
// from the content.
FileStatus newStatus(std::uint32_t mode, bool isDirectory) {
  return {Process::current().identity().userID, mode, isDirectory};
}

bool mayWrite() { return !Process::current().hasEnded(); }

/// The files of a simulated machine. They have owners and modes, but no access is refused. A process that has ended can
/// no longer change them.
class MemoryFiles final : public Files {
 public:
  std::optional<ByteString> read(const Path& path) override {
    const auto node = nodes_.find(path);
    if (node == nodes_.end()) return std::nullopt;
    if (node->second.status.isDirectory) throw FileError{errors::invalidArgument, path};
    return node->second.content;
  }

  std::optional<FileStatus> status(const Path& path) override {
    const auto node = nodes_.find(path);
    if (node == nodes_.end()) return std::nullopt;
    auto status = node->second.status;
    status.size = node->second.content.size();
    return status;
  }

  Path canonical(const Path& path) override {
    // The empty last part adds a slash, which `parent_path` takes off again after "." and ".." are
    // resolved: "/a/../b/." becomes "/b/" and then "/b".
    auto resolved = ("/" / path / "").lexically_normal().parent_path();
    // The root has no node, so it passes without a lookup.
    if (resolved.has_relative_path() && !nodes_.contains(resolved)) throw FileError{errors::noSuchEntry, path};
    return resolved;
  }

  std::vector<std::string> list(const Path& directory) override {
    std::vector<std::string> names;
    // The map's order makes the names come out sorted. A missing directory gives an empty list.
    for (const auto& [path, node] : nodes_) {
      if (path.parent_path() == directory) names.push_back(path.filename());
    }
    return names;
  }

  void replace(const Path& path, ByteView content, std::uint32_t mode) override {
    if (!mayWrite()) return;
    if (EdgeFaults::strikes(EdgeFault::fileWriteFails)) throw FileError{errors::noSpace, path};
    // The whole node is overwritten, so an existing file also gets a new owner and mode.
    file(path, mode) = {newStatus(mode, false), copyOf(content)};
    watches_.announceChange(path);
    // This fault strikes after the change: the caller gets an error although the new content is in
    // place.
    if (EdgeFaults::strikes(EdgeFault::fileWriteIsCut)) throw FileError{errors::inputOutput, path};
  }

  void create(const Path& path, ByteView content) override {
    canonical(path.parent_path());  // This throws if the directory is missing.
    if (nodes_.contains(path)) throw FileError{errors::exists, path};
    replace(path, content, privateFile);
  }

  void append(const Path& path, ByteView content, std::uint32_t mode) override {
    if (!mayWrite()) return;
    // Appending nothing merely makes sure that the file exists, so no write fault can strike it.
    const bool needsRoom = !content.empty();
    if (needsRoom && EdgeFaults::strikes(EdgeFault::fileWriteFails)) throw FileError{errors::noSpace, path};
    const bool isCut = needsRoom && EdgeFaults::strikes(EdgeFault::fileWriteIsCut);
    // A cut write leaves the first half behind, such as 3 of 7 bytes. The qualified name is needed
    // because the method hides the function.
    platform::append(file(path, mode).content, isCut ? content.first(content.size() / 2) : content);
    watches_.announceChange(path);
    if (isCut) throw FileError{errors::noSpace, path};
  }

  void rename(const Path& from, const Path& to) override {
    if (!mayWrite()) return;
    if (EdgeFaults::strikes(EdgeFault::fileWriteFails)) throw FileError{errors::noSpace, to};
    auto node = nodes_.extract(from);
    if (!node) throw FileError{errors::noSuchEntry, to};
    nodes_.insert_or_assign(to, std::move(node.mapped()));
    watches_.announceChange(from);
    watches_.announceChange(to);
  }

  void remove(const Path& path) override {
    // Only a removal that took something away is announced.
    if (mayWrite() && nodes_.erase(path) != 0) watches_.announceChange(path);
  }

  void makeDirectories(const Path& path, std::uint32_t mode) override {
    if (!path.has_relative_path()) return;
    makeDirectories(path.parent_path(), publicDirectory);
    // An existing node keeps its mode and owner. Parents come first, so a file in the middle of
    // the path throws before anything is made below it.
    const auto& node = nodes_.try_emplace(path, Node{newStatus(mode, true)}).first->second;
    if (!node.status.isDirectory) throw FileError{errors::exists, path};
  }

  Token lock(const Path& path) override {
    file(path, privateFile);
    std::unique_lock guard{locks_->mutex};
    // Inserting the path is both the test and the taking of the lock: it fails while another
    // holder's entry is there.
    locks_->released.wait(guard, [&] { return locks_->held.insert(path).second; });
    return {locks_.get(), [locks = locks_, path](void*) {
              locks->held.erase(path);
              locks->released.notifyAll();
            }};
  }

  Token watch(const Path& path, const SerialQueue& queue, Task handler) override {
    makeDirectories(path.parent_path(), publicDirectory);
    return watches_.add(path, queue, std::move(handler));
  }

 private:
  struct Node {
    FileStatus status;
    ByteString content;
  };

  struct Locks {
    std::mutex mutex;
    Condition released;
    std::set<Path> held;
  };

  /// Returns the file to write to, and creates it if it is missing.
  Node& file(const Path& path, std::uint32_t mode) {
    makeDirectories(path.parent_path(), publicDirectory);
    auto& node = nodes_.try_emplace(path, Node{newStatus(mode, false)}).first->second;
    if (node.status.isDirectory) throw FileError{errors::invalidArgument, path};
    return node;
  }

  std::map<Path, Node> nodes_;
  Watches watches_;
  // Each lock token keeps a share of this, so it may outlive the files.
  const std::shared_ptr<Locks> locks_ = std::make_shared<Locks>();
};

}  // namespace

Files& Files::inMemory() { return Machine::current().the<MemoryFiles>(); }

}  // namespace platform
