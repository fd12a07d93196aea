#include "platform/queue/Process.h"
#include "zevovaze/Agent/Launch.h"

int main(int count, char** arguments) {
  zevovaze::launch({arguments, arguments + count});
  platform::Process::serve();
}
