/*
 * Plays both sides of the metrics service for one component. The client submits metrics, reads its
 * lists of metric IDs from telem.json and registers handlers; `configure` and `queryNotice` are
 * the counterparts that set these handlers off, by rewriting the watched file and by naming the
 * notice to post. The component's ID keeps its records, settings and notices apart from those of
 * other components.
 */
#include "platform/sinks/TelemServerConnection.h"

#include "platform/log/LogHandle.h"
#include "platform/sinks/Sink.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {
namespace {

constexpr auto configuredKey = "Configured";
constexpr auto interestedKey = "Interested";

Path telemFile() { return configurationDirectory() / "telem.json"; }

std::vector<std::uint32_t> metricIDsOf(const Setting& list) {
  std::vector<std::uint32_t> metricIDs;
  // `required` has to rule out a missing element, because the result of `integer` is dereferenced
  // unchecked.
  for (const auto& element : list.elements()) metricIDs.push_back(*element.required().integer<std::uint32_t>());
  return metricIDs;
}

}  // namespace

bool TelemServerConnection::submitMetric(std::uint32_t metricID, const Dictionary& metric) const {
  // All components share one sink, so the record has to say whose metric it is.
  return sinks::telem.accept({{"component", componentID_}, {"metricID", metricID}, {"metric", metric}});
}

std::optional<TelemConfiguration> TelemServerConnection::configuration() const {
  return readTrustedSettings(telemFile(), [&](const Setting& file) -> std::optional<TelemConfiguration> {
    // JSON keys are text, so component 9 is looked up as "9".
    const auto entry = file[std::to_string(componentID_)];
    entry.allowOnly({configuredKey, interestedKey});
    return TelemConfiguration{metricIDsOf(entry[configuredKey]), metricIDsOf(entry[interestedKey])};
  });
}

Files::Token TelemServerConnection::registerConfigChangeCallback(const SerialQueue& queue, Task handler) const {
  try {
    // The watch covers the whole file, so `handler` also runs when only another component's entry
    // has changed.
    return Files::current().watch(telemFile(), queue, std::move(handler));
  } catch (const FileError& error) {
    LogHandle{"morvanesys.platform", "sinks"}.logError("Failed to watch {}", error.what());
    // With a null token the handler is never called, but the caller can go on with the
    // configuration it has.
    return nullptr;
  }
}

NoticeObserver TelemServerConnection::registerQueriableMetric(std::uint32_t metricID, const SerialQueue& queue,
                                                              Task handler) const {
  return {queryNotice(metricID), queue, std::move(handler)};
}

void TelemServerConnection::configure(const TelemConfiguration& configuration) const {
  const auto& [configured, interested] = configuration;
  // Keeps the entries of the other components, since the file is replaced as a whole. If it cannot
  // be used, only this component's entry is written.
  auto components = readConfigurationFile(telemFile()).value_or(Dictionary{});
  components.set(std::to_string(componentID_),
                 Dictionary{{configuredKey, Array(configured.begin(), configured.end())},
                            {interestedKey, Array(interested.begin(), interested.end())}});
  writeConfigurationFile(telemFile(), components);
}

std::string TelemServerConnection::queryNotice(std::uint32_t metricID) const {
  // Metric 589825 of component 9 gives "morvanesys.telem.query.9.589825". Observers and whoever
  // posts the notice both have to take the name from here.
  return fmt::format("morvanesys.telem.query.{}.{}", componentID_, metricID);
}

}  // namespace platform
