#include "peerlinkdCore/Controller/P2PMain.h"
#include "platform/queue/Process.h"

int main() {
  peerlink::P2PMain::launch();
  platform::Process::serve();
}
