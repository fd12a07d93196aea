#pragma once

#include <string>
#include <vector>

namespace zevovaze {

/// All that `main()` does before it serves. The arguments must hold "-Rescueimage" exactly in the installer
/// environment. When a step fails the process ends with status 1, and after SIGTERM or SIGINT with status 0.
void launch(const std::vector<std::string>& arguments);

}  // namespace zevovaze
