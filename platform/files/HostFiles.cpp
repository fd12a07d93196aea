#include <fcntl.h>
#include <sys/file.h>
#include <sys/inotify.h>
#include <sys/stat.h>

#include <set>

#include "platform/errors/ErrorNumber.h"
#include "platform/files/Descriptor.h"
#include "platform/files/Watches.h"
#include "platform/queue/DescriptorSource.h"
#include "platform/queue/Process.h"
#include "platform/queue/Random.h"

namespace platform {
namespace {

constexpr mode_t permissionBits = 07777;

template <class Result>
Result checked(Result result, const Path& path) {
  if (result < 0) throw FileError{errorFromHost(errno), path};
  return result;
}

void check(const std::error_code& error, const Path& path) {
  if (error) throw FileError{errorFromHost(error.value()), path};
}

/// Opening never waits, also when somebody has put a named pipe into the file's place in a shared folder.
Descriptor openFile(const Path& path, int flags, std::uint32_t mode = 0) {
  return Descriptor{checked(::open(path.c_str(), flags | O_NONBLOCK | O_CLOEXEC, mode), path)};
}

void writeAll(const Descriptor& file, ByteView content, const Path& path) {
  while (!content.empty()) {
    content = content.subspan(checked(TEMP_FAILURE_RETRY(::write(file.get(), content.data(), content.size())), path));
  }
}

void writeNewFile(const Path& path, ByteView content, std::uint32_t mode) {
  const auto file = openFile(path, O_WRONLY | O_CREAT | O_EXCL, Files::privateFile);
  try {
    writeAll(file, content, path);
    checked(fchmod(file.get(), mode), path);
    checked(fsync(file.get()), path);
  } catch (const FileError&) {
    ::unlink(path.c_str());
    throw;
  }
}

/// Makes a change to the directory's entries survive a loss of power.
void synchronize(const Path& directory) { checked(fsync(openFile(directory, O_RDONLY).get()), directory); }

/// Serves all watches of a process with one inotify instance, because each user may have only a few. It watches
/// directories, because replacing a file gives it a new inode.
class Watcher {
 public:
  Files::Token add(const Path& path, const SerialQueue& queue, Task handler) {
    const auto directory = path.parent_path();
    const std::lock_guard lock{mutex_};
    if (!startWatching(directory)) {
      if (errno != ENOENT) throw FileError{errorFromHost(errno), directory};
      awaited_.insert(directory);
    }
    return watches_.add(path, queue, std::move(handler));
  }

 private:
  static constexpr std::uint32_t fileChanges = IN_CLOSE_WRITE | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE;

  bool startWatching(const Path& directory) {
    const int watch = addKernelWatch(directory, fileChanges);
    if (watch >= 0) directories_.emplace(watch, directory);
    return watch >= 0;
  }

  /// If the directory is missing, this fails and leaves a watch for new entries on its nearest ancestor.
  int addKernelWatch(const Path& directory, std::uint32_t events) {
    const auto attempt = [&] { return inotify_add_watch(inotify_.get(), directory.c_str(), events | IN_MASK_ADD); };
    const int watch = attempt();
    if (watch >= 0 || errno != ENOENT || !directory.has_relative_path()) return watch;
    // The directory may have appeared before its parent was watched.
    return addKernelWatch(directory.parent_path(), IN_CREATE | IN_MOVED_TO) < 0 ? -1 : attempt();
  }

  /// The kernel ends the watch of a directory that is removed. Another one may take its place.
  void watchHasEnded(int watch) {
    const std::lock_guard lock{mutex_};
    std::erase_if(directories_, [&](const auto& entry) {
      const bool isGone = entry.first == watch;
      if (isGone) awaited_.insert(entry.second);
      return isGone;
    });
  }

  /// Files that were made before their directory could be watched count as changed.
  void lookForAwaitedDirectories() {
    const std::lock_guard lock{mutex_};
    std::erase_if(awaited_, [this](const Path& directory) {
      if (!startWatching(directory)) return false;
      std::error_code failure;
      for (std::filesystem::directory_iterator entry{directory, failure}, end; entry != end; entry.increment(failure)) {
        watches_.announceChange(entry->path());
      }
      return true;
    });
  }

  void readEvents() {
    std::array<std::uint8_t, 4096> buffer;
    const auto length = ::read(inotify_.get(), buffer.data(), buffer.size());
    for (ByteView rest{buffer.data(), length > 0 ? std::size_t(length) : 0}; !rest.empty();) {
      inotify_event event;
      copyPrefix(mutableBytesOf(event), rest);
      const auto paddedName = asText(rest.subspan(sizeof event, event.len));
      if (event.mask & IN_Q_OVERFLOW) watches_.announceChange(std::nullopt);
      if (event.mask & IN_IGNORED) watchHasEnded(event.wd);
      if (event.mask & (IN_ISDIR | IN_Q_OVERFLOW | IN_IGNORED)) lookForAwaitedDirectories();
      if (event.mask & fileChanges) announceChange(event.wd, paddedName.substr(0, paddedName.find('\0')));
      rest = rest.subspan(sizeof event + event.len);
    }
  }

  void announceChange(int watch, std::string_view name) {
    const std::lock_guard lock{mutex_};
    for (const auto& [known, directory] : directories_) {
      if (known == watch) watches_.announceChange(directory / name);
    }
  }

  std::mutex mutex_;
  std::set<std::pair<int, Path>> directories_;
  std::set<Path> awaited_;  ///< These directories do not exist yet.
  Watches watches_;
  const Descriptor inotify_{checked(inotify_init1(IN_NONBLOCK | IN_CLOEXEC), "inotify")};
  const SerialQueue queue_{"morvanesys.files"};
  const DescriptorSource source_{inotify_.get(), DescriptorSource::Direction::read, queue_, [this] { readEvents(); }};
};

class HostFiles final : public Files {
 public:
  std::optional<ByteString> read(const Path& path) override {
    const int number = ::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (number < 0 && errno == ENOENT) return std::nullopt;
    const Descriptor file{checked(number, path)};
    struct stat about{};
    checked(fstat(file.get(), &about), path);
    if (!S_ISREG(about.st_mode)) throw FileError{errors::invalidArgument, path};
    if (std::cmp_greater(about.st_size, largestFile)) throw FileError{errorFromHost(EFBIG), path};

    // The file is read into its final buffer, so that no copy of a key stays behind.
    ByteString content(about.st_size);
    std::size_t length = 0;
    while (const auto count = checked(::read(file.get(), content.data() + length, content.size() - length), path)) {
      length += count;
    }
    content.resize(length);
    return content;
  }

  std::optional<FileStatus> status(const Path& path) override {
    struct stat about{};
    const int result = ::stat(path.c_str(), &about);
    if (result < 0 && errno == ENOENT) return std::nullopt;
    checked(result, path);
    return FileStatus{about.st_uid,
                      about.st_mode & permissionBits,
                      S_ISDIR(about.st_mode),
                      static_cast<std::uint64_t>(about.st_size),
                      {about.st_dev, about.st_ino}};
  }

  Path canonical(const Path& path) override {
    std::error_code error;
    auto resolved = std::filesystem::canonical(path, error);
    check(error, path);
    return resolved;
  }

  std::vector<std::string> list(const Path& directory) override {
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry{directory, error}; entry != end(entry); entry.increment(error)) {
      names.push_back(entry->path().filename());
    }
    if (error != std::errc::no_such_file_or_directory) check(error, directory);
    std::ranges::sort(names);
    return names;
  }

  void replace(const Path& path, ByteView content, std::uint32_t mode) override {
    const auto directory = path.parent_path();
    makeDirectories(directory, publicDirectory);
    const auto draft = directory / (std::string{draftPrefix} + hexString(bytesOf(randomInFullRange<std::uint64_t>())));
    writeNewFile(draft, content, mode);
    try {
      rename(draft, path);
    } catch (const FileError&) {
      ::unlink(draft.c_str());
      throw;
    }
  }

  void create(const Path& path, ByteView content) override { writeNewFile(path, content, privateFile); }

  void append(const Path& path, ByteView content, std::uint32_t mode) override {
    makeDirectories(path.parent_path(), publicDirectory);
    writeAll(openFile(path, O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW, mode), content, path);
  }

  void rename(const Path& from, const Path& to) override {
    checked(::rename(from.c_str(), to.c_str()), to);
    synchronize(to.parent_path());
  }

  void remove(const Path& path) override {
    std::error_code error;
    std::filesystem::remove(path, error);
    check(error, path);
  }

  void makeDirectories(const Path& path, std::uint32_t mode) override {
    if (!path.has_relative_path()) return;
    if (const auto found = status(path)) {
      if (!found->isDirectory) throw FileError{errors::exists, path};
      return;
    }
    makeDirectories(path.parent_path(), publicDirectory);
    const int result = ::mkdir(path.c_str(), mode);
    if (result < 0 && errno == EEXIST) return;  // Another process has just made it.
    checked(result, path);
  }

  Token lock(const Path& path) override {
    makeDirectories(path.parent_path(), publicDirectory);
    auto file = std::make_shared<Descriptor>(openFile(path, O_RDONLY | O_CREAT | O_NOFOLLOW, privateFile));
    checked(TEMP_FAILURE_RETRY(flock(file->get(), LOCK_EX)), path);
    return file;
  }

  Token watch(const Path& path, const SerialQueue& queue, Task handler) override {
    try {
      makeDirectories(path.parent_path(), publicDirectory);
    } catch (const FileError& error) {
      // A user's program may start before the daemon that has the right to make the directory. The watch waits for it.
      if (error.number != errors::accessDenied) throw;
    }
    return Process::current().the<Watcher>().add(path, queue, std::move(handler));
  }
};

}  // namespace

Files& Files::onHost() {
  static Files& files = *new HostFiles;  // Other threads may still need it while the program exits.
  return files;
}

}  // namespace platform
