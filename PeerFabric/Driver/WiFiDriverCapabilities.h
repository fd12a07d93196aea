#pragma once

#include <initializer_list>

#include "PeerFabric/Base.h"

namespace peerlink {

/// The bits in the first byte of a `WiFiDriverCapabilities`. Each back end derives them from its own report, whose bits
/// are numbered differently. To test for a feature, use the `supports...` functions of the set.
enum class WiFiDriverCapability : std::uint8_t {
  flag01 = 0x01,  ///< NAN.
  flag02 = 0x02,  ///< Fennel.
  flag04 = 0x04,  ///< NAN datapaths.
  flag08 = 0x08,  ///< Simultaneous dual band.
  flag10 = 0x10,  ///< Fennel solo mode.
  flag20 = 0x20,
  flag40 = 0x40,  ///< The locale manager. No back end reports it.
  flag80 = 0x80,  ///< DFS proxy.
};

/// The features of one interface's driver, as a bitmap of any length. The length is part of the value: the bytes 01 and
/// 01 00 are different sets, the first does not contain the second, and the byte 00 is not an empty set.
struct WiFiDriverCapabilities {
  ByteString rawValue;

  WiFiDriverCapabilities() = default;
  explicit WiFiDriverCapabilities(ByteString bytes) : rawValue{std::move(bytes)} {}
  WiFiDriverCapabilities(WiFiDriverCapability capability) : rawValue{platform::rawValue(capability)} {}
  WiFiDriverCapabilities(std::initializer_list<WiFiDriverCapability> capabilities);

  static WiFiDriverCapabilities ofBit(std::size_t number);

  bool supportsNAN() const { return contains(WiFiDriverCapability::flag01); }
  bool supportsFennel() const { return contains(WiFiDriverCapability::flag02); }
  bool supportsNANDataTransfer() const { return contains(WiFiDriverCapability::flag04); }
  /// Simultaneous dual band (SDB): the radio can be on a 2.4 GHz and a 5 GHz channel at once.
  bool supportsSimultaneousDualBand() const { return contains(WiFiDriverCapability::flag08); }
  bool supportsFennelSoloMode() const { return contains(WiFiDriverCapability::flag10); }
  bool supportsLocaleManager() const { return contains(WiFiDriverCapability::flag40); }
  bool supportsDFSProxy() const { return contains(WiFiDriverCapability::flag80); }

  bool isEmpty() const { return rawValue.empty(); }
  bool contains(const WiFiDriverCapabilities& other) const { return (*this & other) == other; }
  /// Whether the two have a bit in common.
  bool intersects(const WiFiDriverCapabilities& other) const;

  void insert(const WiFiDriverCapabilities& other) { *this = *this | other; }
  void remove(const WiFiDriverCapabilities& other) { *this = *this & (*this ^ other); }

  /// An intersection is as long as the shorter operand; the other two results are as long as the longer one.
  WiFiDriverCapabilities operator&(const WiFiDriverCapabilities& other) const;
  WiFiDriverCapabilities operator|(const WiFiDriverCapabilities& other) const;
  WiFiDriverCapabilities operator^(const WiFiDriverCapabilities& other) const;
  bool operator==(const WiFiDriverCapabilities&) const = default;
};

}  // namespace peerlink
