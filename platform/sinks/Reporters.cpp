/*
 * Turns each report into one dictionary and hands it to the sink of its service, whose answer
 * becomes the result. Logs for submission take a longer way: under a lock, the content goes to a
 * numbered file of its own, the oldest files make room, and the sink then gets a record that
 * merely names the file. The numbering and the removal both depend on `logsForSubmission`
 * returning the oldest log first.
 */
#include "platform/sinks/Reporters.h"

#include <charconv>

#include "platform/log/LogHandle.h"
#include "platform/sinks/Sink.h"
#include "platform/system/Directories.h"

namespace platform {
namespace {

Path submissionFolder(std::string_view name) { return stateDirectory() / sinks::ruinlog.name() / name; }

/// Logs are numbered, not dated, so that they stay in order when the clock is set back.
Path nextLogFile(std::string_view name, const std::vector<Path>& stored) {
  // Stays 0 if there is no log yet or the stem does not begin with a number, so the first file is
  // 0000000001.log.
  std::uint64_t last = 0;
  if (!stored.empty()) {
    const auto digits = stored.back().stem().string();
    std::from_chars(digits.data(), digits.data() + digits.size(), last);
  }
  // The leading zeros make the order of the names that of the numbers: 0000000009 comes before
  // 0000000010, while 9 would come after 10.
  return submissionFolder(name) / fmt::format("{:010}.log", last + 1);
}

}  // namespace

bool reportWiFiConnectionQuality(const Dictionary& metric) { return sinks::placefinder.accept({{"metric", metric}}); }

bool sendSymptom(const Symptom& symptom) {
  return sinks::symptoms.accept({
      {"reporterID", symptom.reporterID},
      {"reporterName", symptom.reporterName},
      {"code", symptom.code},
      {"qualifierIndex", symptom.qualifierIndex},
      {"qualifier", symptom.qualifier},
      {"extraQualifier", symptom.extraQualifier},
  });
}

bool takeFaultSnapshot(const FaultSignature& signature, TimeInterval duration, const Array& events) {
  return sinks::faultgrab.accept({
      {"domain", signature.domain},
      {"type", signature.type},
      {"subType", signature.subType},
      {"subtypeContext", signature.subtypeContext},
      {"detectedProcess", signature.detectedProcess},
      {"duration", duration.fractionalSeconds()},
      {"events", events},
  });
}

bool captureDriverLogs(std::string_view component, std::string_view reason) {
  return sinks::logsnare.accept({{"component", component}, {"reason", reason}});
}

bool writeLogForSubmission(std::string_view bugType, std::string_view name, ByteView content) {
  // Asked before anything is written, so that a failing sink leaves no file behind.
  if (sinks::ruinlog.state() != Sink::State::working) return false;
  try {
    auto& files = Files::current();
    // Held from the listing to the removal. Without it, two writers could pick the same number and
    // one log would replace the other.
    const auto lock = files.lock(submissionFolder(name).string() + ".lock");
    const auto stored = logsForSubmission(name);
    const auto path = nextLogFile(name, stored);
    files.replace(path, content, Files::privateFile);
    // `stored` was listed before the new file was written. With 10 logs in it, only index 0
    // satisfies `oldest + 10 <= 10`, so 9 old logs and the new one remain. The sum avoids
    // `stored.size() - 10`, which would wrap around for fewer than 10 logs.
    for (std::size_t oldest = 0; oldest + mostLogsForSubmission <= stored.size(); ++oldest) {
      files.remove(stored[oldest]);
    }
    // Comes last, so that the record never names a file that has yet to be written.
    return sinks::ruinlog.accept({{"bugType", bugType}, {"name", name}, {"file", path.filename().string()}});
  } catch (const FileError& error) {
    LogHandle{"morvanesys.platform", "sinks"}.logError("Failed to store the log {} in {}", name, error.what());
    return false;
  }
}

std::vector<Path> logsForSubmission(std::string_view name) {
  std::vector<Path> logs;
  for (const auto& file : Files::current().list(submissionFolder(name))) {
    if (file.ends_with(".log")) logs.push_back(submissionFolder(name) / file);
  }
  return logs;
}

}  // namespace platform
