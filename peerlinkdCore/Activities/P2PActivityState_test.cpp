#include "peerlinkdCore/Activities/P2PActivityState.h"

#include <map>
#include <sstream>

#include <gtest/gtest.h>

#include "peerlinkdCore/Msgport/MsgportSession.h"
#include "platform/queue/Simulation.h"

namespace peerlink {
namespace {

/// Plays a script and returns its effects: "ON" and "OFF" for the actions, and "a+=0" for an answer with its code.
///
/// In a script "a+" and "a-" are a hold and a release by client a, and "a!" is its death. The link succeeds with "ok",
/// and "fail" is a failure with code 7.
std::string play(const std::string& script) {
  using Action = P2PActivityState::ActionRequired;
  platform::Simulation simulation;
  std::map<char, ActivityClient> clients;
  for (const char name : {'a', 'b'}) clients[name] = MsgportSession::internal({&name, 1});

  P2PActivityState state;
  std::vector<std::string> seen;
  const auto note = [&](const P2PActivityState::Effects& effects) {
    for (const auto& [completion, outcome] : effects.answers) completion(outcome);
    if (effects.action != Action::none) seen.emplace_back(effects.action == Action::activate ? "ON" : "OFF");
  };
  std::istringstream steps{script};
  for (std::string step; steps >> step;) {
    const auto request = [&] {
      return ActivityRequest{clients.at(step[0]), [&seen, step](const ActivityOutcome& outcome) {
                               seen.push_back(fmt::format("{}={}", step, outcome ? rawValue(outcome->code) : 0));
                             }};
    };
    if (step.ends_with('+')) {
      note(state.activate(request()));
    } else if (step.ends_with('-')) {
      note(state.deactivate(request()));
    } else if (step.ends_with('!')) {
      note(state.deactivateAll(clients.at(step[0])));
    } else if (step == "force" || step == "end") {
      note(step == "force" ? state.forceDeactivate() : state.end());
    } else {
      note(state.linkAnswered(step == "ok" ? ActivityOutcome{} : ActivityError{PeerlinkError::unavailable}));
    }
  }
  return fmt::format("{}", fmt::join(seen, " "));
}

TEST(P2PActivityState, Transitions) {
  const std::pair<std::string, std::string> scripts[] = {
      // The first holder switches on and the last switches off. Each hold counts.
      {"a+ b+ a+ ok a- b- a- ok", "ON a+=0 b+=0 a+=0 a-=0 b-=0 OFF a-=0"},
      {"a+ b- ok b-", "ON a+=0 b-=2 b-=2"},
      // A release that waits for a refused hold succeeds.
      {"a+ a- b- fail", "ON a+=7 a-=0 b-=0"},
      // Requests that cross an operation are taken after it, in their order.
      {"a+ a- ok b+ ok ok", "ON a+=0 OFF a-=0 ON b+=0"},
      {"a+ ok a- b+ b- ok ok ok", "ON a+=0 OFF a-=0 ON b+=0 OFF b-=0"},
      {"b+ a- a+ ok b-", "ON b+=0 a-=2 a+=0 b-=0"},
      // An activity that another client waits for stays on.
      {"a+ a- b+ ok b-", "ON a+=0 a-=0 b+=0 OFF"},
      // A failed switch-off is repeated once, unless somebody wants the activity again.
      {"a+ ok a- fail fail a+", "ON a+=0 OFF a-=7 OFF ON"},
      {"a+ ok a- b+ fail ok b-", "ON a+=0 OFF a-=7 ON b+=0 OFF"},
      {"a+ ok a! b+ fail ok", "ON a+=0 OFF ON b+=0"},
      // A client that has gone is not answered and holds nothing.
      {"a+ a+ b+ ok a! b!", "ON a+=0 a+=0 b+=0 OFF"},
      {"a+ a- a! ok ok", "ON OFF"},
      {"a+ ok force ok", "ON a+=0 OFF"},
      {"a+ a- force ok ok", "ON a+=3 a-=0 OFF"},
      {"a+ b+ b- end ok", "ON a+=3 b+=3 b-=0"},
  };
  for (const auto& [script, effects] : scripts) EXPECT_EQ(play(script), effects) << script;
}

}  // namespace
}  // namespace peerlink
