#include "platform/queue/Process.h"
#include "radiostatd/Engine/Launch.h"

int main() {
  radiostatd::launch();
  platform::Process::serve();
}
