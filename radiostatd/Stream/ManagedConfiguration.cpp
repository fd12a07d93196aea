/*
 * Keeps the stream's settings in step with the managed profile and tells the observers. The first
 * reading, the later ones after notices and the calls of observers all run on one serial queue,
 * which takes the place of a lock.
 */
#include "radiostatd/Stream/ManagedConfiguration.h"

#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/value/PropertyList.h"

namespace radiostatd {
namespace {

std::optional<ByteString> profileContent() {
  try {
    return Files::current().read(ManagedConfiguration::profileFile());
  } catch (const FileError& error) {
    logger.logError("Unable to open {}, error {}", ManagedConfiguration::profileFile().string(), error.what());
    return std::nullopt;
  }
}

}  // namespace

ManagedConfiguration& ManagedConfiguration::sharedInstance() { return Process::current().the<ManagedConfiguration>(); }

Path ManagedConfiguration::profileFile() {
  return managedProfileDirectory() / fmt::format("{}.plist", daemonIdentifier);
}

ManagedConfiguration::ManagedConfiguration() {
  logger.log("starting id {}", daemonIdentifier);
  // Queued before anyone can call observe(), so an observer's first call already finds the profile
  // applied.
  queue_.async([this] { readProfile(); });
}

void ManagedConfiguration::observe(std::function<void()> observer) {
  queue_.async([this, observer = std::move(observer)] { observers_.emplace_back(observer)(); });
}

void ManagedConfiguration::logWakeUp() { logger.log("Woken up by noticehub."); }

void ManagedConfiguration::readProfile() {
  logger.log("Managed notification received");
  const auto content = profileContent();
  if (!content) {
    logger.log("profileLoaded false, assigning defaults");
    // Only a file that cannot be read brings the defaults back. One that is read but holds no
    // dictionary leaves the settings as they are.
    return all_.takeDefaults();
  }
  // Stands for content that parses, but into something other than a dictionary.
  std::string error = "it holds no dictionary";
  if (const auto profile = parsePropertyList(asText(*content), &error).value_or(Value{}).as<Dictionary>()) {
    logger.log("Found dictionary {}", *profile);
    all_.take(*profile);
  } else {
    logger.logError("Ignoring {}: {}", profileFile().string(), error);
  }
}

void ManagedConfiguration::tellObservers() const {
  for (const auto& observer : observers_) observer();
}

}  // namespace radiostatd
