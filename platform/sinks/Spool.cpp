/*
 * Appends records to a file of JSON lines and reads them back. Each append takes a lock file,
 * repairs a torn last line, moves a full file aside, writes, and notes the size it leaves behind.
 * That size spares the next append from reading the whole file, as long as nobody else has written
 * to it.
 */
#include "platform/sinks/Spool.h"

#include <map>
#include <mutex>
#include <sstream>

#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/value/JSON.h"

namespace platform {
namespace {

constexpr LogHandle spoolLogger{"morvanesys.platform", "sinks"};

/// The size at which this process has left each spool, whose file then ended with a whole line.
class SpoolEnds {
 public:
  bool isKnown(const Path& path, std::uint64_t size) {
    const std::lock_guard lock{mutex_};
    // An unknown path gets the size 0 here, which no file with content matches, so its last line
    // will be checked.
    return size == 0 || sizes_[path] == size;
  }

  void note(const Path& path, std::uint64_t size) {
    const std::lock_guard lock{mutex_};
    sizes_[path] = size;
  }

 private:
  std::mutex mutex_;
  std::map<Path, std::uint64_t> sizes_;
};

}  // namespace

Spool::Spool(std::string_view service) : Spool{service, Process::current().name()} {}

Spool::Spool(std::string_view service, std::string_view program)
    : path_{stateDirectory() / service / fmt::format("{}.jsonl", program)} {}

bool Spool::append(Dictionary record) const {
  record.set("time", Date{referenceTime()}.description());
  const auto line = jsonText(std::move(record)) + '\n';
  // Refused before the file is touched, so that a hopeless record does not push the stored ones
  // into the older generation.
  if (line.size() > fullFile) {
    spoolLogger.logError("A record of {} bytes is too large for {}", line.size(), path_.string());
    return false;
  }
  try {
    auto& files = Files::current();
    auto& ends = Process::current().the<SpoolEnds>();
    // The lock is a file of its own because the spool itself may be renamed below.
    const auto lock = files.lock(path_.string() + ".lock");
    auto size = files.status(path_).value_or(FileStatus{}).size;
    // A full disk or a power cut may have torn the last line, which would spoil this one too.
    if (!ends.isKnown(path_, size) && !asText(files.read(path_).value_or(ByteString{})).ends_with('\n')) {
      // Ends the torn piece as a line by itself, which `records` skips if it is not a JSON object.
      files.append(path_, asBytes("\n"), Files::privateFile);
      ++size;
    }
    // A file may reach `fullFile` exactly. One byte more, and it becomes the older generation.
    if (size + line.size() > fullFile) {
      files.rename(path_, path_.string() + ".old");
      size = 0;
    }
    files.append(path_, asBytes(line), Files::privateFile);
    // Noted only after a successful append. If that throws, the size on record stays the old one,
    // and a partly written line is found next time.
    ends.note(path_, size + line.size());
    return true;
  } catch (const FileError& error) {
    spoolLogger.logError("Failed to store a record in {}", error.what());
    return false;
  }
}

std::vector<Dictionary> Spool::records() const {
  std::vector<Dictionary> records;
  std::istringstream lines{std::string{asText(Files::current().read(path_).value_or(ByteString{}))}};
  for (std::string line; std::getline(lines, line);) {
    if (auto record = parseJSON(line).value_or(Value{}).as<Dictionary>()) records.push_back(*std::move(record));
  }
  return records;
}

}  // namespace platform
