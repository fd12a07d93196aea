#include "frameworks/wavepanes/DialogWindow.h"

#include <algorithm>
#include <map>

#include "frameworks/wavepanes/PresenterMsgport.h"
#include "platform/msgport/Listener.h"
#include "platform/system/Users.h"

namespace wavepanes {
namespace {

using platform::msgport::Connection;
using ConnectionRef = std::shared_ptr<Connection>;

constexpr std::size_t presenterLimit = 64;  // The oldest makes room.
constexpr std::size_t questionLimit = 8;    // Programs cannot use it up for the question about the account.

bool isAnswer(const Action& action) {
  return action.kind == Action::Kind::cancel || action.kind == Action::Kind::accept;
}

bool hasAction(const Dialog& dialog, const Action& action) {
  const bool isList = std::holds_alternative<RdManualJoinDialog>(dialog);
  const auto* const assistant = std::get_if<RdAssistantDialog>(&dialog);
  const auto& result = action.scanResult;
  switch (action.kind) {
    case Action::Kind::cancel:
      return true;
    case Action::Kind::accept:
      return !isList && !std::holds_alternative<RdWPSDialog>(dialog);
    case Action::Kind::select:
      return isList && result && (result->network || result->tetherDevice);
    case Action::Kind::joinHidden:
      return isList && result && result->profile;
    case Action::Kind::startScanning:
    case Action::Kind::stopScanning:
      return isList;
    case Action::Kind::displayItem:
    case Action::Kind::selectLink:
      return assistant != nullptr &&
             std::ranges::count(assistant->items, action.issueType, &wavekit::RdRecommendationItem::issueType) > 0;
  }
  return false;
}

}  // namespace

class DialogWindow::State : public std::enable_shared_from_this<State> {
 public:
  /// Where a dialog or question is drawn.
  struct Pane {
    PaneID id{};
    ConnectionRef presenter;  ///< It is null if there was none.

    template <auto event, class... Argument>
    void tell(const Argument&... argument) const {
      if (presenter) presenter->call<event>(id, argument...);
    }
  };
  struct Displayed {
    Pane pane;
    Dialog dialog;
    ActionHandler onAction;
  };
  struct Asked {
    Pane pane;
    platform::UniqueFunction<void(const Action&)> onAnswer;
  };

  State(const platform::SerialQueue& queue, std::function<void()> presenterArrived)
      : queue_{queue},
        presenterArrived_{std::move(presenterArrived)},
        listener_{platform::msgport::Listener::ofThisUser(
            windowServiceName, queue, [this](const ConnectionRef& connection) { return admit(connection); })} {
    listener_.resume();
  }
  State(const State&) = delete;
  ~State() {
    for (const auto& presenter : presenters_) presenter->invalidate();
  }

  /// A pane that nobody draws is cancelled in the next turn of the queue.
  Pane makePane(bool hasRoom = true) {
    Pane pane{PaneID{++lastPane_}, hasRoom && hasPresenter() ? presenters_.back() : nullptr};
    if (!pane.presenter) later([id = pane.id](State& self) { self.perform(nullptr, id, {}); });
    return pane;
  }

  template <class F>
  void later(F work) {
    queue_.async(platform::weakly(weak_from_this(), std::move(work)));
  }

  void perform(const ConnectionRef& presenter, PaneID id, const Action& action) {
    if (displayed && displayed->pane.id == id) {
      if (displayed->pane.presenter != presenter || !hasAction(displayed->dialog, action)) return;
      const auto onAction = displayed->onAction;  // The handler may replace its own dialog.
      if (action.closesDialog()) displayed.reset();
      if (onAction) onAction(action);
    } else if (const auto asked = questions.find(id); asked != questions.end()) {
      if (asked->second.pane.presenter == presenter && isAnswer(action)) {
        questions.extract(asked).mapped().onAnswer(action);
      }
    }
  }

  bool hasPresenter() const { return !presenters_.empty(); }

  template <class Kind>
  Kind* displayedAs() {
    return displayed ? std::get_if<Kind>(&displayed->dialog) : nullptr;
  }

  std::optional<Displayed> displayed;
  std::map<PaneID, Asked> questions;

 private:
  /// Serves the connection of one presenter.
  struct Session final : WindowRequests {
    Session(std::weak_ptr<State> window, const ConnectionRef& connection)
        : window{std::move(window)}, connection{connection} {}

    void startPresenting(platform::msgport::Reply<std::monostate> reply) override {
      if (const auto state = window.lock()) {
        state->add(connection.lock());
        reply({});
      }
    }
    void perform(PaneID pane, Action action) override {
      if (const auto state = window.lock()) state->perform(connection.lock(), pane, action);
    }

    const std::weak_ptr<State> window;
    const std::weak_ptr<Connection> connection;
  };

  bool admit(const ConnectionRef& connection) {
    if (connection->peer().userID != platform::currentUserID()) return false;
    connection->setExportedObject(
        platform::msgport::ExportedObject::as<WindowRequests>(std::make_shared<Session>(weak_from_this(), connection)));
    connection->setInvalidationHandler(platform::weakly(
        weak_from_this(),
        [gone = std::weak_ptr{connection}](State& self, platform::msgport::Failure) { self.remove(gone.lock()); }));
    connection->resume();
    return true;
  }

  void add(const ConnectionRef& presenter) {
    const bool isFirst = presenters_.empty();
    std::erase(presenters_, presenter);
    presenters_.push_back(presenter);
    if (isFirst) presenterArrived_();
    if (presenters_.size() <= presenterLimit) return;
    presenters_.front()->invalidate();
    presenters_.erase(presenters_.begin());
  }

  void remove(const ConnectionRef& presenter) {
    std::erase(presenters_, presenter);
    std::vector<PaneID> drawn;
    if (displayed && displayed->pane.presenter == presenter) drawn.push_back(displayed->pane.id);
    for (const auto& [id, asked] : questions) {
      if (asked.pane.presenter == presenter) drawn.push_back(id);
    }
    for (const auto id : drawn) perform(presenter, id, {.kind = Action::Kind::cancel});
    if (!drawn.empty() && hasPresenter()) presenterArrived_();
  }

  const platform::SerialQueue queue_;
  const std::function<void()> presenterArrived_;
  std::vector<ConnectionRef> presenters_;  // The newest is the last.
  std::uint64_t lastPane_ = 0;
  platform::msgport::Listener listener_;
};

DialogWindow::DialogWindow(const platform::SerialQueue& queue, std::function<void()> presenterArrived)
    : state_{std::make_shared<State>(queue, std::move(presenterArrived))} {}

bool DialogWindow::hasPresenter() const { return state_->hasPresenter(); }

void DialogWindow::show(Dialog dialog, ActionHandler onAction) {
  close();
  const auto pane = state_->makePane();
  pane.tell<&PresenterEvents::show>(dialog);
  state_->displayed = {pane, std::move(dialog), std::move(onAction)};
}

void DialogWindow::close() {
  if (const auto closed = std::exchange(state_->displayed, std::nullopt))
    closed->pane.tell<&PresenterEvents::withdraw>();
}

const Dialog* DialogWindow::displayedDialog() const { return state_->displayed ? &state_->displayed->dialog : nullptr; }

void DialogWindow::updateScanUI(bool isScanning) {
  if (state_->displayedAs<RdManualJoinDialog>() == nullptr) return;
  state_->displayed->pane.tell<&PresenterEvents::updateScanUI>(isScanning);
}

void DialogWindow::updateWithScanResults(wavekit::DisplayedScanResults results) {
  auto* const list = state_->displayedAs<RdManualJoinDialog>();
  if (list == nullptr) return;
  list->scanResults = std::move(results);
  state_->displayed->pane.tell<&PresenterEvents::updateWithScanResults>(list->scanResults);
}

void DialogWindow::enterPasswordAndJoin(wavekit::Password password) {
  const auto* const prompt = state_->displayedAs<RdJoinDialog>();
  if (prompt == nullptr) return;
  Action typed{.kind = Action::Kind::accept, .remember = prompt->remember};
  typed.credentials.password = std::move(password);
  state_->displayed->pane.tell<&PresenterEvents::withdraw>();
  state_->later([pane = state_->displayed->pane, typed = std::move(typed)](State& state) {
    state.perform(pane.presenter, pane.id, typed);
  });
}

DialogWindow::PendingQuestion DialogWindow::ask(Question question,
                                                platform::UniqueFunction<void(const Action&)> onAnswer) {
  const bool isAboutAccount = std::holds_alternative<AccountQuestion>(question);
  const auto pane = state_->makePane(isAboutAccount || state_->questions.size() < questionLimit);
  pane.tell<&PresenterEvents::ask>(question);
  state_->questions.emplace(pane.id, State::Asked{pane, std::move(onAnswer)});
  const auto withdraw = [id = pane.id](State& state, const void*) {
    if (const auto asked = state.questions.extract(id)) asked.mapped().pane.tell<&PresenterEvents::withdraw>();
  };
  return {state_.get(), platform::weakly(std::weak_ptr{state_}, withdraw)};
}

}  // namespace wavepanes
