#pragma once

#include "PeerFabric/NANAttribute/Attribute.h"
#include "PeerFabric/NANFrames/NANManagementFrameType.h"
#include "PeerFabric/NANService/NANGenericServiceProtocol.h"

namespace peerlink {

/// The body of an action frame in which peers exchange service-specific information outside the discovery windows.
/// It is read under any OUI.
struct NANActionFrame {
  enum class Category : std::uint8_t { publicActionCategory = 4, pdpaActionCategory = 9 };
  BOOST_DESCRIBE_NESTED_ENUM(Category, publicActionCategory, pdpaActionCategory)

  /// NAN travels as the vendor-specific public action.
  enum class ActionField : std::uint8_t { nan = 9 };
  BOOST_DESCRIBE_NESTED_ENUM(ActionField, nan)

  /// The same bytes read as a frame of the standard, which carries NAN attributes. It must be a public action of the
  /// Wi-Fi Alliance; its type is not checked.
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

  /// Only the proprietary part of the information is sent; without one there is no frame.
  std::optional<ByteString> encoded() const;

  bool operator==(const NANActionFrame&) const = default;
};
BOOST_DESCRIBE_STRUCT(NANActionFrame::Header, (), (ouiType, ouiSubtype, attributes))
BOOST_DESCRIBE_STRUCT(NANActionFrame, (), (category, actionField, oui, type, serviceSpecificInfo))

}  // namespace peerlink
