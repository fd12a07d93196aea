// Changes the surroundings of the machine's running radio. The radio interprets the words, and lists its commands when
// it gets none.

#include <iostream>

#include "platform/base/TextForm.h"
#include "platform/msgport/Connection.h"
#include "platform/queue/Process.h"
#include "platform/queue/WaitForResult.h"
#include "standins/radio/Server/RadioControlProtocol.h"

using namespace platform;
using namespace standins::radio;

static CommandResult send(const std::vector<std::string>& words) {
  using Answer = msgport::Answer<CommandResult>;
  const auto connection = msgport::Connection::open({std::string{radioControlServiceName}}, SerialQueue{"radioctl"});
  const auto answer = waitForResult<Answer>(5s, [&](auto done) {
    connection->call<&RadioControlProtocol::perform>(words, done);
    connection->resume();
  });
  if (!answer) return {false, "radioctl: the radio does not answer\n"};
  if (const auto* result = std::get_if<CommandResult>(&*answer)) return *result;

  switch (const auto failure = std::get<msgport::Failure>(*answer)) {
    case msgport::Failure::noSuchService:
      return {false, "radioctl: the radio is not running\n"};
    case msgport::Failure::refused:
      return {false, "radioctl: only root and the radio's own user may change its surroundings\n"};
    default:
      return {false, "radioctl: the call failed: " + textOf(failure) + '\n'};
  }
}

int main(int count, char** arguments) {
  std::vector<std::string> words(arguments + 1, arguments + count);
  if (!words.empty() && words.front() == "--help") {
    std::cout << "usage: radioctl <command> [<argument>]\nA running radio lists its commands if it gets none.\n";
    return EXIT_SUCCESS;
  }
  // Every user can read a command line, so an argument with a password should come this way.
  if (!words.empty() && words.back() == "-") std::getline(std::cin, words.back());

  const auto result = send(words);
  (result.succeeded ? std::cout : std::cerr) << result.text << std::flush;
  Process::current().exit(result.succeeded ? EXIT_SUCCESS : EXIT_FAILURE);
}
