#pragma once

#include "radiostatd/Submission/Submitter.h"

namespace radiostatd {

/// Asks automatic bug capture for a snapshot when a stall report or a slow-Wi-Fi report calls for one. Its messages
/// stay in the store until they are purged.
class RSDatapathDiagnosticsMessageSubmitter final : public RSMessageTelemSubmitter {
  std::optional<RSError> deliver(const Message& message) override;
};

}  // namespace radiostatd
