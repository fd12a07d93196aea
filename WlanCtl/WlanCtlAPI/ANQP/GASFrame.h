#pragma once

#include <array>

#include "WlanCtl/WlanCtlAPI/Base.h"

namespace wlanctl {

inline constexpr std::uint8_t publicActionCategory = 4;

/// One of the four public action frames of the Generic Advertisement Service, from its category on. ANQP queries and
/// Wi-Fi Direct service discovery both travel in them. Fields that its action does not have are neither read nor
/// written.
struct GASFrame {
  enum class Action : std::uint8_t { initialRequest = 10, initialResponse, comebackRequest, comebackResponse };

  /// The Advertisement Protocol element: ID, length, query response info and protocol.
  using Advertisement = std::array<std::uint8_t, 4>;
  static constexpr Advertisement anqpRequest{108, 2, 0, 0};
  static constexpr Advertisement anqpResponse{108, 2, 0x7F, 0};  ///< No limit on the length.

  Action action{};
  std::uint8_t dialogToken = 0;
  std::uint16_t status = 0;
  std::uint8_t fragmentID = 0;
  bool hasMoreFragments = false;
  std::uint16_t comebackDelay = 0;  ///< In time units.
  Advertisement advertisement = action == Action::initialRequest ? anqpRequest : anqpResponse;
  std::uint16_t length = 0;  ///< Of the query or response, as the frame claims it.
  ByteView rest{};           ///< All that was read behind the length.

  /// None for another frame, or one that ends within its header.
  static std::optional<GASFrame> read(ByteView bytes, Action action);

  /// Up to and with `length`.
  ByteString header() const;
  /// The whole frame. Throws `std::invalid_argument` when `content` is too long for one.
  ByteString carrying(ByteView content) const;

  /// Whatever its query response info says.
  bool isANQP() const;
};

}  // namespace wlanctl
