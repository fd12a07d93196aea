#include "platform/queue/Process.h"
#include "platform/system/Usage.h"
#include "radiostatd/Engine/Launch.h"

int main(int count, char** arguments) {
  platform::answerUsageQuestion(count, arguments,
                                "the daemon that measures the radio, and studies and cures a stalled link.");
  radiostatd::launch();
  platform::Process::serve();
}
