#include "platform/sinks/Sink.h"

#include "platform/base/Enumeration.h"
#include "platform/sinks/Spool.h"
#include "platform/system/ConfigurationFile.h"
#include "platform/system/Directories.h"

namespace platform {

BOOST_DESCRIBE_ENUM(Sink::State, working, refusing, absent)

namespace {

Path sinkStatesFile() { return configurationDirectory() / "sinks.json"; }
Dictionary sinkStates() { return readTrustedConfigurationFile(sinkStatesFile()).value_or(Dictionary{}); }

}  // namespace

Sink::State Sink::state() const {
  return fromText<State>(sinkStates()[name_].as<std::string>().value_or("")).value_or(State::working);
}

bool Sink::accept(Dictionary record) const {
  return state() == State::working && Spool{name_}.append(std::move(record));
}

void Sink::setState(State state) const {
  auto states = sinkStates();
  states.set(name_, caseText(state));
  writeConfigurationFile(sinkStatesFile(), states);
}

std::vector<Dictionary> Sink::records(std::string_view program) const { return Spool{name_, program}.records(); }

}  // namespace platform
