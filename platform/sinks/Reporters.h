#pragma once

#include "platform/files/Files.h"
#include "platform/value/Value.h"

/// The calls of the reporting services that `platform::sinks` lists. Each tells whether its service has accepted the
/// report. Any thread may call.
namespace platform {

/// Tells the location services how good a Wi-Fi connection was.
bool reportWiFiConnectionQuality(const Dictionary& metric);

struct Symptom {
  std::uint32_t reporterID = 0;
  std::string_view reporterName;
  std::uint32_t code = 0;
  std::uint32_t qualifierIndex = 0;
  std::uint64_t qualifier = 0;
  ByteView extraQualifier;  ///< Bytes that belong to the qualifier of the same index.
};
bool sendSymptom(const Symptom& symptom);

/// Names a kind of fault for automatic bug capture.
struct FaultSignature {
  std::string domain;
  std::string type;
  std::string subType;
  std::string subtypeContext;
  std::string detectedProcess;
};
/// Asks for a diagnostic snapshot that covers `duration`.
bool takeFaultSnapshot(const FaultSignature& signature, TimeInterval duration, const Array& events);

bool captureDriverLogs(std::string_view component, std::string_view reason);

/// The crash reporter keeps this many logs of each name, the newest ones.
inline constexpr std::size_t mostLogsForSubmission = 10;

/// Stores a log in the folder ruinlog/<name> of the state directory. `name` is the caller's constant, not a client's.
bool writeLogForSubmission(std::string_view bugType, std::string_view name, ByteView content);
/// The files of the stored logs of that name, oldest first.
std::vector<Path> logsForSubmission(std::string_view name);

}  // namespace platform
