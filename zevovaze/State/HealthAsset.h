#pragma once

namespace zevovaze {

/// Tells whether the newest installed radio asset switches health checks off for this build of the system. They are
/// also off on a machine that has no assets at all.
bool isHealthDisabledByAsset();

}  // namespace zevovaze
