#pragma once

#include <initializer_list>

#include "PeerFabric/Base.h"

namespace peerlink {

/// The optional features that the daemon's logic asks a driver for: the first byte of a `WiFiDriverCapabilities`. Each
/// back end derives them from its own report, whose bits are numbered differently.
enum class WiFiDriverCapability : std::uint8_t {
  flag01 = 0x01,  ///< NAN.
  flag02 = 0x02,  ///< Fennel.
  flag04 = 0x04,  ///< NAN data transfer, with availability on two bands at once.
  flag08 = 0x08,  ///< Dual band.
  flag10 = 0x10,  ///< Fennel solo mode.
  flag20 = 0x20,
  flag40 = 0x40,  ///< Lets the locale manager run. No back end reports it.
  flag80 = 0x80,  ///< Bears on whether Fennel traffic needs the infrastructure network dropped.
};

/// The features of one interface's driver, as a bitmap of open length. The length is part of the value: 01 and 01 00
/// differ, the first does not contain the second, and 00 is not empty.
struct WiFiDriverCapabilities {
  ByteString rawValue;

  WiFiDriverCapabilities() = default;
  explicit WiFiDriverCapabilities(ByteString bytes) : rawValue{std::move(bytes)} {}
  WiFiDriverCapabilities(WiFiDriverCapability capability) : rawValue{platform::rawValue(capability)} {}
  WiFiDriverCapabilities(std::initializer_list<WiFiDriverCapability> capabilities);

  static WiFiDriverCapabilities ofBit(std::size_t number);

  bool isEmpty() const { return rawValue.empty(); }
  bool contains(const WiFiDriverCapabilities& other) const { return (*this & other) == other; }
  /// Whether the two have a bit in common.
  bool intersects(const WiFiDriverCapabilities& other) const;

  void insert(const WiFiDriverCapabilities& other) { *this = *this | other; }
  void remove(const WiFiDriverCapabilities& other) { *this = *this & (*this ^ other); }

  /// An intersection is as long as the shorter operand, the others as long as the longer.
  WiFiDriverCapabilities operator&(const WiFiDriverCapabilities& other) const;
  WiFiDriverCapabilities operator|(const WiFiDriverCapabilities& other) const;
  WiFiDriverCapabilities operator^(const WiFiDriverCapabilities& other) const;
  bool operator==(const WiFiDriverCapabilities&) const = default;
};

}  // namespace peerlink
