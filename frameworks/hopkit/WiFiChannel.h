#pragma once

#include <cstdint>

#include "platform/base/Enumeration.h"
#include "platform/base/Record.h"

namespace hopkit {

/// A radio channel as monitoring clients see it. One on 6 GHz is neither `is2_4GHz` nor `is5GHz`.
struct WiFiChannel {
  enum class Bandwidth : std::uint8_t { other = 0, width20MHz = 1, width40MHz = 2, width80MHz = 3, width160MHz = 4 };
  BOOST_DESCRIBE_NESTED_ENUM(Bandwidth, other, width20MHz, width40MHz, width80MHz, width160MHz)

  std::uint32_t channelNumber = 0;
  Bandwidth bandwidth = Bandwidth::other;
  bool is2_4GHz = false;
  bool is5GHz = false;
  bool isDFS = false;
  bool extensionChannelAbove = false;

  bool operator==(const WiFiChannel&) const = default;
};
BOOST_DESCRIBE_STRUCT(WiFiChannel, (), (channelNumber, bandwidth, is2_4GHz, is5GHz, isDFS, extensionChannelAbove))

}  // namespace hopkit
