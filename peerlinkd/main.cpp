/*
 * Sets the process up as a daemon from its command line, launches P2PMain, and then enters
 * Process::serve.
 */
#include "peerlinkdCore/Controller/P2PMain.h"
#include "platform/queue/Process.h"
#include "platform/system/Daemon.h"

int main(int count, char** arguments) {
  platform::beginDaemon(count, arguments,
                        "the daemon that connects programs with nearby machines, over NAN and Fennel.");
  peerlink::P2PMain::launch();
  platform::Process::serve();
}
