/*
 * Stores analytics events in a spool, provided that the configuration file names them. `send` goes
 * through `sendLazy`, which asks `isEventUsed` before it builds the payload and appends one
 * record. `storedEvents` turns such records back into events.
 */
#include "platform/sinks/EventSink.h"

#include "platform/sinks/Spool.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform::eventSink {
namespace {

constexpr auto eventsKey = "Events";
constexpr auto eventService = "analytics";

Path configurationFile() { return configurationDirectory() / "analytics.json"; }

}  // namespace

bool isEventUsed(std::string_view name) {
  return readTrustedSettings(configurationFile(), [&](const Setting& file) {
    file.allowOnly({eventsKey});
    // Names must match exactly, and "*" counts only as the whole text: "net.*" matches just an
    // event of that very name.
    return std::ranges::any_of(file[eventsKey].elements(),
                               [&](const Setting& event) { return event.text() == name || event.text() == "*"; });
  });
}

bool send(std::string_view name, const Dictionary& payload) {
  return sendLazy(name, [&] { return payload; });
}

bool sendLazy(std::string_view name, const std::function<std::optional<Dictionary>()>& build) {
  // An unused event never pays for building its payload.
  const auto payload = isEventUsed(name) ? build() : std::nullopt;
  return payload && Spool{eventService}.append({{"event", name}, {"payload", *payload}});
}

void collect(const std::vector<std::string>& names) {
  // Replaces the whole list, so names from an earlier call no longer count.
  writeConfigurationFile(configurationFile(), {{eventsKey, Array(names.begin(), names.end())}});
}

std::vector<AnalyticsEvent> storedEvents(std::string_view process) {
  std::vector<AnalyticsEvent> events;
  for (const auto& line : Spool{eventService, process}.records()) {
    const auto* name = line["event"].get<std::string>();
    const auto* payload = line["payload"].get<Dictionary>();
    // Skips a record without a text as its name or a dictionary as its payload, and keeps the
    // others.
    if (name && payload) events.push_back({*name, *payload});
  }
  return events;
}

}  // namespace platform::eventSink
