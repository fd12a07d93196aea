#pragma once

#include <array>

#include "WlanCtl/WlanCtlAPI/Elements/TLVReader.h"
#include "platform/base/VendorIdentifiers.h"

namespace wlanctl {

/// Tells one kind of information element from all others. An element whose length is not within the limits counts as
/// another kind, so whoever is handed a match may read its first `shortest` bytes of body unchecked.
struct ElementKind {
  static constexpr std::uint8_t vendorSpecificID = 221;
  static constexpr std::uint8_t extensionID = 255;
  static constexpr std::size_t longestBody = 255;

  std::uint8_t id = 0;
  std::uint8_t shortest = 0;
  std::uint8_t longest = longestBody;
  /// The body begins with these bytes: the OUI and vendor type, or the extension ID.
  std::array<std::uint8_t, 5> prefixBytes{};
  std::uint8_t prefixSize = 0;

  static constexpr ElementKind vendor(std::array<std::uint8_t, 3> oui, std::uint8_t type, std::uint8_t shortest = 4) {
    return {vendorSpecificID, shortest, longestBody, {oui[0], oui[1], oui[2], type}, 4};
  }
  static constexpr ElementKind extension(std::uint8_t id, std::uint8_t shortest = 1) {
    return {extensionID, shortest, longestBody, {id}, 1};
  }

  platform::ByteView prefix() const { return {prefixBytes.data(), prefixSize}; }
  /// Gives the body of a matching element after its prefix.
  platform::ByteView contentOf(const TLV& element) const { return element.value.subspan(prefixSize); }

  bool matches(const TLV& element) const {
    return element.type == id && element.value.size() >= shortest && element.value.size() <= longest &&
           std::ranges::equal(element.value.first(prefixSize), prefix());
  }

  /// Advances `elements` past the next match. If there is none, `elements` then shows whether the list was truncated.
  std::optional<TLV> findNext(TLVReader& elements) const {
    for (const auto& element : elements) {
      if (matches(element)) return element;
    }
    return std::nullopt;
  }

  /// Concatenates the contents of all matches, because a list that is too long for one vendor element continues in the
  /// next.
  platform::ByteString joinedContents(platform::ByteView blob) const {
    platform::ByteString joined;
    TLVReader elements{blob, tlv::elements};
    while (const auto element = findNext(elements)) platform::append(joined, contentOf(*element));
    return joined;
  }
};

/// The OUI of the cipher and key-management suites that IEEE 802.11 defines.
inline constexpr std::array<std::uint8_t, 3> ieee80211OUI{0x00, 0x0F, 0xAC};
/// The OUI of the WPA and WPS elements.
inline constexpr std::array<std::uint8_t, 3> wpaOUI{0x00, 0x50, 0xF2};

inline constexpr auto wpsElement = ElementKind::vendor(wpaOUI, 4);
inline constexpr auto p2pElement = ElementKind::vendor(platform::wifiAllianceOUI, 9);
inline constexpr auto makerP2PElement = ElementKind::vendor(platform::deviceVendorOUI, 5);

}  // namespace wlanctl
