/*
 * Prepares the process as a daemon, launches the service and then serves its work.
 */
#include "platform/queue/Process.h"
#include "platform/system/Daemon.h"
#include "standins/radiantd/Launch.h"

int main(int count, char** arguments) {
  platform::beginDaemon(count, arguments, "the daemon that remembers networks and joins them.");
  standins::radiantd::launch();
  platform::Process::serve();
}
