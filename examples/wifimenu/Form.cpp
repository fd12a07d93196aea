/*
 * Holds each dialog as a conversation: `show` queues a block that picks the `draw` for the
 * content, which prints texts, reads answers and hands the outcome to `perform`. The reads block
 * the terminal's queue, so new rows come in from other threads through `update_`, under the mutex.
 * Withdrawing a form makes its reads return none, and `perform` then reports nothing.
 */
#include "examples/wifimenu/Form.h"

#include "examples/wifimenu/Views.h"
#include "platform/text/Unicode.h"

namespace wifimenu {

using namespace wavepanes;

// The queued block owns the form, so the returned pointer expires when `draw` is over, perhaps
// before the caller looks at it. The handler must be set before the block is queued, because the
// block may run at once.
std::weak_ptr<Form> Form::show(const platform::SerialQueue& terminal, Content content, ActionHandler onAction) {
  const auto form = std::make_shared<Form>();
  form->onAction_ = std::move(onAction);
  terminal.async([form, content = std::move(content)] { form->draw(content); });
  return form;
}

void Form::update(wavekit::DisplayedScanResults rows) {
  const std::lock_guard lock{mutex_};
  update_ = std::move(rows);
}

// Empties `update_`, so that each list is taken once. None means that the rows at hand still hold.
std::optional<wavekit::DisplayedScanResults> Form::takeUpdate() {
  const std::lock_guard lock{mutex_};
  return std::exchange(update_, {});
}

void Form::draw(const RdManualJoinDialog& dialog) {
  if (dialog.isAutoJoinPrompt) say("kMenuNoKnownNetwork");
  perform({.kind = Kind::startScanning});
  auto rows = dialog.scanResults;
  std::optional<std::string> choice;
  // An empty line shows the latest rows and asks again. Only some text or the end of the reading
  // leaves the loop.
  do {
    if (auto update = takeUpdate()) rows = *std::move(update);
    printNetworks(rows);
    choice = reader_.read(text("kMenuChoose"));
  } while (choice && choice->empty());
  perform({.kind = Kind::stopScanning});
  if (!choice) return perform({.kind = Kind::cancel});

  // Names go before numbers: a network called "2" is chosen by that text even if it is in row 5.
  // Numbers are compared as text, so "02" matches no row number, and may end as the name of a
  // hidden network.
  const auto* row = findRow(rows, *choice);
  for (std::size_t index = 0; row == nullptr && index < rows.size(); ++index) {
    if (*choice == std::to_string(index + 1)) row = &rows[index];
  }
  if (row != nullptr) return perform({.kind = Kind::select, .scanResult = *row});
  perform({.kind = Kind::joinHidden, .scanResult = hiddenRow(*choice), .remember = dialog.remember});
}

void Form::draw(const RdJoinDialog& dialog) {
  if (dialog.previousPassword) say("kMenuPasswordRefused");
  askForPassword({.remember = dialog.remember}, text("kMenuPassword", dialog.scanResult.displayName));
}

void Form::draw(const RdSecurityMismatchDialog& dialog) {
  const auto& [name, group, network, profile, phone] = dialog.scanResult;
  say("kMenuMismatch", name);
  if (network && profile) say("kMenuMismatchDetail", describe(profile->security), describe(network->securityType()));
  confirm("kMenuJoinAnyway");
}

void Form::draw(const RdLimitedNetworkOptionDialog& dialog) {
  say("kMenuLimitedNetwork", dialog.scanResult.displayName);
  for (const auto& candidate : dialog.candidates) say("kMenuDetail", candidate.displayName);
  confirm("kMenuJoinOtherBand");
}

void Form::draw(const RdWPSDialog& dialog) { say("kMenuWPS", dialog.pin, dialog.scanResult.displayName); }

// What is printed stays in the terminal, so the dialogs that only tell something close at once.

void Form::draw(const RdErrorDialog& dialog) {
  say("kMenuJoinFailed", dialog.scanResult.displayName);
  perform({.kind = Kind::cancel});
}

void Form::draw(const RdInfoDialog& dialog) {
  say("kMenuNotice", dialog.title, dialog.description);
  perform({.kind = Kind::accept});
}

void Form::draw(const RdAssistantDialog& dialog) {
  for (const auto& item : dialog.items) {
    printRecommendation(item);
    perform({.kind = Kind::displayItem, .issueType = item.issueType});
  }
  perform({.kind = Kind::accept});
}

void Form::draw(const AccessQuestion& question) {
  say("kMenuAccess", question.clientPath, question.itemName);
  confirm("kMenuAllow");
}

void Form::draw(const AccountQuestion& question) {
  const auto username = reader_.read(text("kMenuUsername", question.networkName));
  if (!username || username->empty()) return perform({.kind = Kind::cancel});
  askForPassword({.credentials = {.username = platform::repairedUTF8(*username)}}, text("kMenuPassword", *username));
}

void Form::confirm(std::string_view questionKey) {
  const auto answer = platform::lowercased(reader_.read(text(questionKey)).value_or(""));
  perform({.kind = answer == "y" || answer == "yes" ? Kind::accept : Kind::cancel});
}

// `password` refers into `answer`, so it leaves together with what the caller filled in, such as
// the username.
void Form::askForPassword(Action answer, const std::string& prompt) {
  auto& password = answer.credentials.password;
  password = reader_.readSecret(prompt);
  answer.kind = password && !password->empty() ? Kind::accept : Kind::cancel;
  perform(std::move(answer));
}

// An interrupted read returns none, which the dialogs turn into a cancel. The check keeps a
// withdrawn form from reporting it.
void Form::perform(Action action) {
  if (onAction_ && !reader_.isInterrupted()) onAction_(std::move(action));
}

}  // namespace wifimenu
