#pragma once

#include <gmock/gmock.h>

#include "PeerFabric/Errors/WiFiError.h"

namespace peerlink {

/// `EXPECT_THAT([&] { in.u32(); }, failsWith(ParsingError::lengthOutOfBounds))`
inline auto failsWith(WiFiError::Payload payload) {
  return ::testing::ThrowsMessage<WiFiError>(::testing::StrEq(WiFiError{std::move(payload)}.description()));
}

}  // namespace peerlink
