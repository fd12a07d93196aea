#pragma once

#include <functional>

#include "platform/value/Value.h"

namespace platform {

struct AnalyticsEvent {
  std::string name;
  Dictionary payload;

  bool operator==(const AnalyticsEvent&) const = default;
};

/// The event sink stores the analytics events of a process, one line of JSON each, in analytics/<process>.jsonl of the
/// state directory. Nothing leaves the machine, and nothing is collected unless analytics.json in the configuration
/// directory asks for it: `{"Events": ["name", ...]}`, where "*" stands for all. Any thread may call.
namespace eventSink {

bool isEventUsed(std::string_view name);

/// Returns false if the event is not used or could not be stored.
bool send(std::string_view name, const Dictionary& payload);
/// Calls `build` before it returns, if the event is used. Nothing is stored if `build` returns none.
bool sendLazy(std::string_view name, const std::function<std::optional<Dictionary>()>& build);

/// Asks for these events on the current machine, as its administrator would.
void collect(const std::vector<std::string>& names = {"*"});
/// Returns the stored events of the processes of that name on the current machine, oldest first. Values have the kinds
/// that JSON keeps.
std::vector<AnalyticsEvent> storedEvents(std::string_view process);

}  // namespace eventSink
}  // namespace platform
