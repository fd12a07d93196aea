#pragma once

#include <memory>
#include <variant>

namespace peerlink {

class MsgportSession;

/// The client of a new service: a process, whose session the service takes over, or a delegate inside the daemon. A
/// delegate is held weakly and called synchronously, for the first time before the service is handed back.
template <class Delegate>
using ClientReference = std::variant<std::shared_ptr<MsgportSession>, std::shared_ptr<Delegate>>;

}  // namespace peerlink
