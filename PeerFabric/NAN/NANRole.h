#pragma once

#include "PeerFabric/Base.h"

namespace peerlink {

/// The role of a device in its cluster. The anchor master is the source of the cluster's clock.
enum class NANRole { automatic, anchorMaster, master, nonMasterSync, nonMasterNonSync };

inline constexpr Case<NANRole> nanRoleCases[] = {
    {NANRole::automatic, "Automatic"},
    {NANRole::anchorMaster, "Anchor Master"},
    {NANRole::master, "Master"},
    {NANRole::nonMasterSync, "Non Master Sync"},
    {NANRole::nonMasterNonSync, "Non Master Non Sync"},
};
constexpr auto& cases(NANRole) { return nanRoleCases; }

}  // namespace peerlink
