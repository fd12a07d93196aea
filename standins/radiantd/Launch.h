#pragma once

namespace standins::radiantd {

/// Makes the current process the machine's radio daemon: it enters its sandbox and starts to serve. The process exits
/// if that fails, for example because another daemon runs.
void launch();

}  // namespace standins::radiantd
