#pragma once

#include "PeerFabric/NANAttribute/Attribute.h"
#include "PeerFabric/NANFrames/NANManagementFrameType.h"
#include "PeerFabric/NANService/NANGenericServiceProtocol.h"

namespace peerlink {

/// The body of a NAN action frame (NAF) in which peers exchange service-specific information outside the discovery
/// windows. The reader accepts any OUI.
struct NANActionFrame {
  enum class Category : std::uint8_t { publicActionCategory = 4, pdpaActionCategory = 9 };
  BOOST_DESCRIBE_NESTED_ENUM(Category, publicActionCategory, pdpaActionCategory)

  /// NAN frames are vendor-specific public action frames.
  enum class ActionField : std::uint8_t { nan = 9 };
  BOOST_DESCRIBE_NESTED_ENUM(ActionField, nan)

  /// Another reading of the same bytes, as a standard NAF that carries NAN attributes. It must be a public action frame
  /// with the Wi-Fi Alliance's OUI; its OUI type is not checked.
  struct Header {
    std::uint8_t ouiType{};
    std::uint8_t ouiSubtype{};
    NANAttribute::List attributes;

    static Header read(BinaryDecoder& in);
    bool operator==(const Header&) const = default;
  };

  Category category = Category::publicActionCategory;
  ActionField actionField = ActionField::nan;
  OUI oui = OUI::wifiAlliance;
  NANManagementFrameType type = NANActionFrameSubtype::vendorSpecificActionFrame;
  NANGenericServiceProtocol serviceSpecificInfo;

  static NANActionFrame vendorSpecific(bool isProtected, NANGenericServiceProtocol serviceSpecificInfo);

  /// Encodes only the proprietary part of the information, and gives none when there is no such part.
  std::optional<ByteString> encoded() const;

  bool operator==(const NANActionFrame&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANActionFrame::Header, (), (ouiType, ouiSubtype, attributes))
BOOST_DESCRIBE_STRUCT(NANActionFrame, (), (category, actionField, oui, type, serviceSpecificInfo))

}  // namespace peerlink
