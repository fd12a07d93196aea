#pragma once

namespace radiostatd {

/// All that `main()` does before it serves: enters the sandbox and starts the engine. When a step fails the
/// process ends with status 1.
void launch();

}  // namespace radiostatd
