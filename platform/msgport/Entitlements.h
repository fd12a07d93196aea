#pragma once

#include "platform/files/Files.h"
#include "platform/msgport/Peer.h"
#include "platform/value/Value.h"

/// An entitlement is a named right of a client program. Entitlements come from a table that only root or this process's
/// own user can have written:
///
///     {"Clients": [{"Program": "/usr/bin/chat", "User": 1000, "Entitlements": {"morvanesys.peerlinkd": true}}]}
///
/// "Program" stands for the file at that path (its device and inode), not for the text of the path. An entry without
/// "User" holds for every user, and one with an unknown key or a wrong type grants nothing. The first entry that fits
/// and has the name counts, and a change of the table counts at once. Only "User" is a security boundary: whoever can
/// run a listed program can make it run code of theirs, and so has its rights.
namespace platform::msgport {

Path entitlementTablePath();

/// Returns null if the peer has no entitlement of that name.
Value entitlement(const Peer& peer, std::string_view name);

/// Only the Boolean true counts.
bool isEntitled(const Peer& peer, std::string_view name);

}  // namespace platform::msgport
