/*
 * Prepares the process as a daemon, launches radiostatd's parts in it and then serves.
 */
#include "platform/queue/Process.h"
#include "platform/system/Daemon.h"
#include "radiostatd/Engine/Launch.h"

int main(int count, char** arguments) {
  platform::beginDaemon(count, arguments, "the daemon that measures the radio, and studies and cures a stalled link.");
  radiostatd::launch();
  platform::Process::serve();
}
