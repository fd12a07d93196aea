#include "platform/queue/Process.h"
#include "platform/system/Usage.h"
#include "zevovaze/Agent/Launch.h"

int main(int count, char** arguments) {
  platform::answerUsageQuestion(count, arguments, "the agent that joins networks for a user, and asks and tells her.");
  zevovaze::launch({arguments, arguments + count});
  platform::Process::serve();
}
