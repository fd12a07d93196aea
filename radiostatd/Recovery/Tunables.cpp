/*
 * Fetches the tunables from the current process, and bounds the sample numbers of a DNS study.
 */
#include "radiostatd/Recovery/Tunables.h"

#include <algorithm>

#include "platform/queue/Process.h"

namespace radiostatd {

const RecommendationPreferences& RecommendationPreferences::sharedObject() {
  return Process::current().the<RecommendationPreferences>();
}

RecommendationPreferences::DNSSampling RecommendationPreferences::dnsSampling() const {
  constexpr std::uint64_t fewest = 2;
  // The count is raised first, as `clamp` needs a valid range: stored values of 1 and 10 give 2
  // and 2.
  const auto count = std::max(dns_symptoms_interrogation_sample_count(), fewest);
  return {count, std::clamp(dns_symptoms_trap_evaluated_at_sample(), fewest, count)};
}

}  // namespace radiostatd
