#pragma once

#include <memory>

namespace platform::msgport {
class Connection;
}

namespace radiostatd {

class RSEngine;

/// Has the engine serve the requests of a new connection, on its queue. False for a client that is not entitled.
bool acceptClient(RSEngine& engine, const std::shared_ptr<platform::msgport::Connection>& connection);

}  // namespace radiostatd
