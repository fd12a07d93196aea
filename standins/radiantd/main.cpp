#include "platform/queue/Process.h"
#include "standins/radiantd/Launch.h"

int main() {
  standins::radiantd::launch();
  platform::Process::serve();
}
