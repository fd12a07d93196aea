#pragma once

#include "radiostatd/Submission/TelemSubmitter.h"

namespace radiostatd {

/// Makes the submitter of a group type; null for a group without one. Its sink may be missing now and come later. That
/// of `GroupType::metricsService` is an `RSTelemMessageSubmitter`, and only it uses the last two arguments. `store`
/// must outlive the submitter.
std::unique_ptr<RSMessageTelemSubmitter> makeSubmitter(GroupType group, RSMessageTelemStore& store,
                                                       const SerialQueue& queue,
                                                       RSTelemMessageSubmitter::ConfigHandler configDidChange);

}  // namespace radiostatd
