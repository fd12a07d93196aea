#include "platform/sinks/Spool.h"

#include <sstream>

#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/value/JSON.h"

namespace platform {

Spool::Spool(std::string_view service) : Spool{service, Process::current().name()} {}

Spool::Spool(std::string_view service, std::string_view program)
    : path_{stateDirectory() / service / fmt::format("{}.jsonl", program)} {}

bool Spool::append(Dictionary record) const {
  record.set("time", Date{referenceTime()}.description());
  try {
    auto& files = Files::current();
    const auto lock = files.lock(path_.string() + ".lock");
    if (files.status(path_).value_or(FileStatus{}).size >= fullFile) {
      files.replace(path_.string() + ".old", files.read(path_).value_or(ByteString{}), Files::privateFile);
      files.remove(path_);
    }
    files.append(path_, asBytes(jsonText(std::move(record)) + '\n'), Files::privateFile);
    return true;
  } catch (const FileError& error) {
    LogHandle{"morvanesys.platform", "sinks"}.logError("Failed to store a record in {}", error.what());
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
