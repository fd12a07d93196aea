#pragma once

#include <array>

#include "WlanCtl/WlanCtlAPI/Base.h"

namespace wlanctl {

inline constexpr std::uint8_t publicActionCategory = 4;

/// One of the four public action frames of the Generic Advertisement Service (GAS), starting at its category. ANQP
/// queries and Wi-Fi Direct service discovery both travel in them. Fields that its action does not have are neither
/// read nor written.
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

  /// Returns none for another kind of frame, or one that ends within its header.
  static std::optional<GASFrame> read(ByteView bytes, Action action);

  /// Builds the frame up to and including `length`.
  ByteString header() const;
  /// Builds the whole frame. Throws `std::invalid_argument` if `content` is too long for one frame.
  ByteString carrying(ByteView content) const;

  /// Tells whether the advertised protocol is ANQP. The query response info is ignored.
  bool isANQP() const;
};

}  // namespace wlanctl
