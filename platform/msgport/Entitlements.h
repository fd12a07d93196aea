#pragma once

#include "platform/files/Files.h"
#include "platform/msgport/Peer.h"
#include "platform/value/Value.h"

/// What a peer may do, from a table that only root or this process's own user can have written:
///
///     {"Clients": [{"Program": "/usr/bin/chat", "User": 1000, "Entitlements": {"morvanesys.peerlinkd": true}}]}
///
/// An entry without "User" holds for every user. The table is read at each question, and the first entry that fits
/// and has the name counts. This is weaker than a signature: whoever can make a listed program run code of theirs,
/// or hand a connection on, has that program's rights.
namespace platform::msgport {

Path entitlementTablePath();

/// Null when the peer has none of that name.
Value entitlement(const Peer& peer, std::string_view name);

/// Only the Boolean true counts.
inline bool isEntitled(const Peer& peer, std::string_view name) { return entitlement(peer, name).as<bool>() == true; }

}  // namespace platform::msgport
