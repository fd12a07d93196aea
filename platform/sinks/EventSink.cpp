#include "platform/sinks/EventSink.h"

#include <sstream>

#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"
#include "platform/value/JSON.h"

namespace platform::eventSink {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "events"};
constexpr auto eventsKey = "Events";

/// A file that has grown to this is kept as the one older generation.
constexpr std::uint64_t fullFile = 8 << 20;

Path configurationFile() { return configurationDirectory() / "analytics.json"; }
Path eventFile(std::string_view process) { return stateDirectory() / "analytics" / fmt::format("{}.jsonl", process); }

void store(std::string_view name, const Dictionary& payload) {
  auto& files = Files::current();
  const auto path = eventFile(Process::current().name());
  const auto lock = files.lock(path.string() + ".lock");
  if (files.status(path).value_or(FileStatus{}).size >= fullFile) {
    files.replace(path.string() + ".old", files.read(path).value_or(ByteString{}), Files::privateFile);
    files.remove(path);
  }
  const Dictionary line{{"event", name}, {"time", Date{referenceTime()}.description()}, {"payload", payload}};
  files.append(path, asBytes(jsonText(line) + '\n'), Files::privateFile);
}

}  // namespace

bool isEventUsed(std::string_view name) {
  const auto configuration = readTrustedConfigurationFile(configurationFile()).value_or(Dictionary{});
  const auto* wanted = configuration[eventsKey].get<Array>();
  return wanted && std::ranges::any_of(*wanted, [&](const Value& event) { return event == name || event == "*"; });
}

bool send(std::string_view name, const Dictionary& payload) {
  return sendLazy(name, [&] { return payload; });
}

bool sendLazy(std::string_view name, const std::function<std::optional<Dictionary>()>& build) {
  const auto payload = isEventUsed(name) ? build() : std::nullopt;
  try {
    if (payload) store(name, *payload);
    return payload.has_value();
  } catch (const FileError& error) {
    logger.logError("Failed to store the event {} in {}", name, error.what());
    return false;
  }
}

void collect(const std::vector<std::string>& names) {
  writeConfigurationFile(configurationFile(), {{eventsKey, Array(names.begin(), names.end())}});
}

std::vector<AnalyticsEvent> storedEvents(std::string_view process) {
  std::vector<AnalyticsEvent> events;
  std::istringstream lines{std::string{asText(Files::current().read(eventFile(process)).value_or(ByteString{}))}};
  for (std::string text; std::getline(lines, text);) {
    const auto line = parseJSON(text).value_or(Value{});
    const auto* name = line["event"].get<std::string>();
    const auto* payload = line["payload"].get<Dictionary>();
    if (name && payload) events.push_back({*name, *payload});
  }
  return events;
}

}  // namespace platform::eventSink
