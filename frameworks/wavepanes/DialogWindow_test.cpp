/*
 * Drives a DialogWindow through simulated processes on one machine and checks which actions reach
 * its handlers. The fixture owns the agent's window; a Program is a presenter that connects to it
 * and notes its open panes in a Screen. inAgent, perform and the making of a Program each settle
 * the simulation before they return, so the messages they caused have arrived when the next check
 * runs.
 */
#include "frameworks/wavepanes/DialogWindow.h"

#include <gmock/gmock.h>

#include "frameworks/wavepanes/Presenter.h"
#include "platform/msgport/Connection.h"
#include "platform/queue/Simulation.h"

namespace wavepanes {
namespace {

using namespace platform;
using testing::ElementsAre, testing::IsEmpty;
using Kind = Action::Kind;

// The agent and each Program run as this user. NoOtherUserCanPresent tries 0 and 1001 instead.
constexpr std::uint32_t owner = 1000;

/// Keeps the panes that are open.
struct Screen final : PresenterEvents {
  void show(PaneID pane, Dialog) override { open.push_back(pane); }
  void ask(PaneID pane, Question) override { open.push_back(pane); }
  void withdraw(PaneID pane) override { std::erase(open, pane); }

  // Oldest first, so index 0 is the pane that was opened earliest. Only a withdraw removes a pane;
  // the program's own perform leaves the list alone.
  std::vector<PaneID> open;
};

class DialogWindowTest : public testing::Test {
 protected:
  struct Program {
    explicit Program(DialogWindowTest& test) : process{test.machine, {"/usr/bin/wifimenu", owner}} {
      process.run([&] { presenter.emplace(SerialQueue{"menu"}, screen); });
      // Completes the connection before the constructor returns, so the Program made last is the
      // newest presenter.
      test.simulation.settle();
    }

    Process process;
    std::shared_ptr<Screen> screen = std::make_shared<Screen>();
    std::optional<Presenter> presenter;
  };

  template <class F>
  void inAgent(F work) {
    queue.runAndWait(work);
    // Checks inside the work see the state before any message is delivered, checks after inAgent
    // the state once all is quiet.
    simulation.settle();
  }
  // Collects the kinds of all actions in order, but the password of the latest one only.
  auto recorder() {
    return [this](const Action& action) {
      actions.push_back(action.kind);
      password = action.credentials.password;
    };
  }
  void show(Dialog dialog) {
    inAgent([&] { window.show(dialog, recorder()); });
  }
  void perform(Program& program, PaneID pane, Action action) {
    program.process.run([&] { program.presenter->perform(pane, action); });
    simulation.settle();
  }

  Simulation simulation;
  Machine machine{simulation, "alice"};
  Process agent{machine, {"/usr/libexec/zevovaze", owner}};
  SerialQueue queue = agent.run([] { return SerialQueue{"agent"}; });
  DialogWindow window = agent.run([this] { return DialogWindow{queue}; });
  std::vector<Kind> actions;
  std::optional<wavekit::Password> password;
};

TEST_F(DialogWindowTest, ADialogThatNobodyDrawsIsCancelledButNeverInsideTheCall) {
  inAgent([&] {
    window.show(RdInfoDialog{}, recorder());
    EXPECT_THAT(actions, IsEmpty());
  });
  EXPECT_THAT(actions, ElementsAre(Kind::cancel));
  EXPECT_EQ(window.displayedDialog(), nullptr);
}

TEST_F(DialogWindowTest, ProgramsCannotKeepTheUserFromBeingAskedForTheirAccount) {
  const Program presenter{*this};
  // Keeps the handles, since a released one would withdraw its question and free its place.
  std::vector<DialogWindow::PendingQuestion> questions;
  const auto ask = [&](const Question& question) {
    inAgent([&] { questions.push_back(window.ask(question, recorder())); });
    return presenter.screen->open.size();
  };
  // Eight of the nine questions stay open and the ninth is cancelled. The account question still
  // finds a place, which makes nine panes.
  for (int times = 0; times < 9; ++times) ask(AccessQuestion{});
  EXPECT_THAT(actions, ElementsAre(Kind::cancel));
  EXPECT_EQ(ask(AccountQuestion{}), 9U);
}

TEST_F(DialogWindowTest, TheNewestPresenterDrawsAndItsDeathCancelsOnlyWhatItDrew) {
  Program older{*this};
  show(RdJoinDialog{});
  Program newer{*this};
  DialogWindow::PendingQuestion question;
  inAgent([&] { question = window.ask(AccessQuestion{}, recorder()); });
  ASSERT_EQ(older.screen->open.size(), 1U);
  ASSERT_EQ(newer.screen->open.size(), 1U);

  // Each presenter names the pane that the other one drew. Neither accept may count, so the cancel
  // caused by the kill is the only action recorded.
  perform(older, newer.screen->open[0], {.kind = Kind::accept});
  perform(newer, older.screen->open[0], {.kind = Kind::accept});
  newer.process.kill();
  simulation.settle();
  EXPECT_THAT(actions, ElementsAre(Kind::cancel));
  EXPECT_NE(window.displayedDialog(), nullptr);

  // With the newer presenter gone, the question goes to the older one, beside the dialog that it
  // still draws: two panes.
  inAgent([&] { question = window.ask(AccessQuestion{}, recorder()); });
  ASSERT_EQ(older.screen->open.size(), 2U);
  // Copied now, because the withdrawal erases the pane from the list.
  const auto withdrawn = older.screen->open[1];
  inAgent([&] { question.reset(); });
  perform(older, withdrawn, {.kind = Kind::accept});
  EXPECT_EQ(older.screen->open.size(), 1U);
  EXPECT_THAT(actions, ElementsAre(Kind::cancel));
}

TEST_F(DialogWindowTest, StaleAndForgedActionsAreIgnored) {
  Program menu{*this};
  show(RdJoinDialog{});
  const auto replaced = menu.screen->open.at(0);
  show(RdManualJoinDialog{});
  ASSERT_EQ(menu.screen->open.size(), 1U);
  const auto list = menu.screen->open[0];

  perform(menu, replaced, {.kind = Kind::cancel});
  // Five kinds, each without and with a scan result, make ten actions, and none reaches the
  // handler. The result has a display name but no network.
  for (const auto kind : {Kind::accept, Kind::select, Kind::joinHidden, Kind::displayItem, Kind{200}}) {
    perform(menu, list, {.kind = kind});
    perform(menu, list, {.kind = kind, .scanResult = {{.displayName = "Attic"}}});
  }
  EXPECT_THAT(actions, IsEmpty());

  const Action choice{.kind = Kind::select, .scanResult = {{.network = wavekit::RdNetwork{}}}};
  // Scanning leaves the dialog open, so the first choice still counts. That choice closes it, and
  // the second comes too late.
  for (const auto& action : {Action{.kind = Kind::startScanning}, choice, choice}) perform(menu, list, action);
  EXPECT_THAT(actions, ElementsAre(Kind::startScanning, Kind::select));
}

TEST_F(DialogWindowTest, ASharedPasswordAnswersOnlyTheJoinDialogThatWasDisplayed) {
  Program menu{*this};
  const wavekit::Password shared{asBytes("from a friend")};
  show(RdJoinDialog{});
  // Both calls run in one piece of work, so the dialog is replaced before the password can take
  // effect. Neither the old handler nor the new one may then hear of it.
  inAgent([&] {
    window.enterPasswordAndJoin(shared);
    window.show(RdJoinDialog{}, recorder());
  });
  EXPECT_THAT(actions, IsEmpty());

  inAgent([&] { window.enterPasswordAndJoin(shared); });
  EXPECT_THAT(actions, ElementsAre(Kind::accept));
  EXPECT_TRUE(password == shared);
  EXPECT_THAT(menu.screen->open, IsEmpty());
}

TEST_F(DialogWindowTest, NoOtherUserCanPresent) {
  for (const std::uint32_t user : {0U, owner + 1}) {
    Process stranger{machine, {"/usr/bin/wifimenu", user}};
    const auto screen = std::make_shared<Screen>();
    stranger.run([&] {
      // Opens the connection by hand to name the agent's user as the owner of the service, where
      // Presenter would use the caller's own user.
      const auto connection =
          msgport::Connection::open({.name = std::string{windowServiceName}, .serviceOwner = owner},
                                    SerialQueue{"stranger"}, msgport::ExportedObject::as<PresenterEvents>(screen));
      connection->call<&WindowRequests::startPresenting>([](auto) {});
      connection->resume();
    });
    simulation.settle();
    show(RdJoinDialog{});
    EXPECT_THAT(screen->open, IsEmpty());
  }
  EXPECT_THAT(actions, ElementsAre(Kind::cancel, Kind::cancel));
}

}  // namespace
}  // namespace wavepanes
