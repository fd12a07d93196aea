#pragma once

#include <functional>

#include "platform/value/Value.h"

namespace platform {

struct AnalyticsEvent {
  std::string name;
  Dictionary payload;

  bool operator==(const AnalyticsEvent&) const = default;
};

/// Where a process leaves its analytics events: one line of JSON each, in analytics/<process>.jsonl of the state
/// directory. Nothing leaves the machine, and nothing is collected unless analytics.json in the configuration
/// directory asks for it: `{"Events": ["name", ...]}`, where "*" stands for all. Any thread may call.
namespace eventSink {

bool isEventUsed(std::string_view name);

/// False when the event is not used or could not be stored.
bool send(std::string_view name, const Dictionary& payload);
/// Calls `build` before it returns, if the event is used. No payload, no event.
bool sendLazy(std::string_view name, const std::function<std::optional<Dictionary>()>& build);

/// Asks for these events on the current machine, as its administrator would.
void collect(const std::vector<std::string>& names = {"*"});
/// What the processes of that name have left on the current machine, oldest first, with the kinds that JSON has.
std::vector<AnalyticsEvent> storedEvents(std::string_view process);

}  // namespace eventSink
}  // namespace platform
