#include "platform/queue/Process.h"
#include "platform/system/Daemon.h"
#include "zevovaze/Agent/Launch.h"

int main(int count, char** arguments) {
  platform::beginDaemon(count, arguments, "the agent that joins networks for a user, and asks and tells her.",
                        "-Rescueimage");
  zevovaze::launch({arguments, arguments + count});
  platform::Process::serve();
}
