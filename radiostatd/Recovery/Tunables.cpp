#include "radiostatd/Recovery/Tunables.h"

#include "platform/queue/Process.h"

namespace radiostatd {

const RecommendationPreferences& RecommendationPreferences::sharedObject() {
  return Process::current().the<RecommendationPreferences>();
}

}  // namespace radiostatd
