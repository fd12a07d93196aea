#pragma once

#include <cstdint>

namespace wlanctl {

/// Gives the status for the driver's answer to `Request::associateResult`.
std::int32_t errorForAssociateResult(std::int32_t result);

}  // namespace wlanctl
