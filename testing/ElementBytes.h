#pragma once

#include "platform/base/Bytes.h"
#include "testing/Hex.h"

namespace wlanctl {

inline platform::ByteString operator+(platform::ByteString first, const platform::ByteString& second) {
  platform::append(first, second);
  return first;
}

/// An information element, or an attribute of the same form.
inline platform::ByteString element(std::uint8_t id, const platform::ByteString& body) {
  return platform::ByteString{id, static_cast<std::uint8_t>(body.size())} + body;
}

}  // namespace wlanctl
