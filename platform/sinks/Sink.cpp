/*
 * Lets sinks.json decide for each sink whether its service works, and spools the records of those
 * that do. `accept` asks `state` for each record, and `setState` edits the same file.
 */
#include "platform/sinks/Sink.h"

#include "platform/base/Enumeration.h"
#include "platform/sinks/Spool.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform {

// These names are also the words in sinks.json, so renaming a case changes what the file may say.
BOOST_DESCRIBE_ENUM(Sink::State, working, refusing, absent)

namespace {

Path sinkStatesFile() { return configurationDirectory() / "sinks.json"; }

}  // namespace

Sink::State Sink::state() const {
  const auto stated = readTrustedSettings(sinkStatesFile(), [&](const Setting& file) {
    // A sink that the file does not mention is working.
    const auto state = fromText<State>(file[name_].text().value_or("working"));
    if (!state) file[name_].reject(R"("working", "refusing" or "absent")");
    return state;
  });
  return stated.value_or(State::working);
}

bool Sink::accept(Dictionary record) const {
  return state() == State::working && Spool{name_}.append(std::move(record));
}

void Sink::setState(State state) const {
  // The whole file is rewritten, so the states of the other sinks have to be read first and
  // carried over.
  auto states = readConfigurationFile(sinkStatesFile()).value_or(Dictionary{});
  states.set(name_, caseText(state));
  writeConfigurationFile(sinkStatesFile(), states);
}

std::vector<Dictionary> Sink::records(std::string_view program) const { return Spool{name_, program}.records(); }

}  // namespace platform
