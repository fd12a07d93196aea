#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// Whether a link is switched on. The Fennel interface uses it too.
BOOST_DEFINE_ENUM_CLASS(NANState, disabled, enabled)

constexpr std::string_view verb(NANState state) { return state == NANState::enabled ? "enable" : "disable"; }

}  // namespace peerlink
