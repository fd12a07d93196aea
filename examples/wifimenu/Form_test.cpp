// These are the forms that the live tests do not meet, because no installed program brings them up on request.

#include "examples/wifimenu/Form.h"

#include <unistd.h>

#include <gmock/gmock.h>

#include "platform/queue/Simulation.h"

namespace wifimenu {
namespace {

using namespace wavepanes;
using testing::ContainsRegex, testing::ElementsAre, testing::Field;
using wavekit::IssueType;
using Kind = Action::Kind;

// Plays the user through a pipe on standard input, and collects what the form reports in
// `actions`. `simulation` is declared before `terminal`, so it is there before the queue and
// outlives it.
struct Forms : testing::Test {
  /// Shows the form to a user who types the text and no more, and returns what it prints.
  std::string converse(Form::Content content, std::string_view typed) {
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    // Nobody reads yet, so the text must fit into the pipe's buffer, or this would block.
    EXPECT_EQ(write(ends[1], typed.data(), typed.size()), std::ssize(typed));
    dup2(ends[0], STDIN_FILENO);
    // Standard input keeps its own copy of the reading end. No writing end may stay open, or a
    // form that reads past the text would wait forever instead of meeting the end of the input.
    for (const int end : ends) close(end);

    actions.clear();
    testing::internal::CaptureStdout();
    Form::show(terminal, std::move(content), [this](Action action) { actions.push_back(std::move(action)); });
    // The form's block must have run before the output is fetched.
    simulation.settle();
    return testing::internal::GetCapturedStdout();
  }

  platform::Simulation simulation;
  const platform::SerialQueue terminal{"terminal"};
  std::vector<Action> actions;
};

TEST_F(Forms, SayWhatTheyAreAboutAndTakeOnlyYesForConsent) {
  const AccessQuestion access{.itemName = "Attic", .clientPath = "/tmp/snoop"};
  const RdLimitedNetworkOptionDialog limited{{.displayName = "Attic 6"}, {{.displayName = "Attic 5"}}};
  // To a question, an empty `typed` is the end of the input and "\n" an empty line, and both
  // refuse. "yesterday" shows that the whole answer counts, not its start. A carriage return in a
  // path could let its end overwrite its beginning on a terminal, so the pattern wants some other
  // character in that place.
  const struct {
    Form::Content content;
    std::string_view typed;
    const char* printed;
    Kind answer;
  } cases[] = {
      {access, "Yes\n", "program /tmp/snoop .* for \"Attic\"", Kind::accept},
      {access, "\n", "Allow it", Kind::cancel},
      {access, "yesterday\n", "Allow it", Kind::cancel},
      {access, "", "Allow it", Kind::cancel},
      {AccessQuestion{.clientPath = "/tmp/\r/usr/bin/mail"}, "n\n", "/tmp/[^\r]+/usr/bin/mail", Kind::cancel},
      {limited, "y\n", "\"Attic 6\" is on 6 GHz.*Attic 5", Kind::accept},
      {RdErrorDialog{{.displayName = "Attic"}}, "", "\"Attic\" could not be joined", Kind::cancel},
  };
  for (const auto& [content, typed, printed, answer] : cases) {
    SCOPED_TRACE(testing::Message{} << printed << ", answered with " << typed);
    EXPECT_THAT(converse(content, typed), ContainsRegex(printed));
    EXPECT_THAT(actions, ElementsAre(Field(&Action::kind, answer)));
  }
}

TEST_F(Forms, LeaveTheWPSDialogOpenBecauseClosingItCancelsTheJoin) {
  EXPECT_THAT(converse(RdWPSDialog{{.displayName = "Attic"}, "12345670"}, ""), ContainsRegex("PIN 12345670.*Attic"));
  EXPECT_TRUE(actions.empty());
}

TEST_F(Forms, ReportEachRecommendationAsSeenBeforeTheyClose) {
  const RdAssistantDialog dialog{{{"Open", "Anybody can listen.", "Use WPA3.", "help:wpa3", IssueType::noSecurity},
                                  {"Hidden", "Devices call for it.", "Show it.", {}, IssueType::hiddenNetwork}}};
  EXPECT_THAT(converse(dialog, ""), ContainsRegex("Open.*Anybody.*Use WPA3.*help:wpa3.*Hidden.*Devices.*Show it"));
  const auto seen = [](IssueType issue) {
    return AllOf(Field(&Action::kind, Kind::displayItem), Field(&Action::issueType, issue));
  };
  // `ElementsAre` also checks order and number, so the accept must come last and only once.
  EXPECT_THAT(actions, ElementsAre(seen(IssueType::noSecurity), seen(IssueType::hiddenNetwork),
                                   Field(&Action::kind, Kind::accept)));
}

}  // namespace
}  // namespace wifimenu
