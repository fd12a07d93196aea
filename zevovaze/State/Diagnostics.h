#pragma once

#include "frameworks/wavekit/UserAgent.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

/// The diagnostics report and the debug level. The caller has checked the client's rights.
class Diagnostics {
 public:
  explicit Diagnostics(const Context& context) : context_{context} {}

  /// The result is the URL of a file in /var/tmp that only the agent's user can read.
  void createReport(Reply<std::optional<std::string>> reply);
  void queryDebugLogging(Reply<bool> reply);
  void setDebugLogging(bool isEnabled, Reply<> reply);

 private:
  const Context& context_;
};

}  // namespace zevovaze
