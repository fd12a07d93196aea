#pragma once

#include "WlanCtl/Morvane80211WiFiDirect.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttribute.h"
#include "WlanCtl/WlanCtlAPI/Elements/WPSAttribute.h"
#include "platform/value/Value.h"

/// The attributes of P2P and WPS elements, made of the records of a caller. As all of Building.h, they throw for what
/// is missing or too long.
namespace wlanctl {

template <class... Part>
ByteString attribute(P2PAttribute id, const Part&... parts) {
  return item(tlv::p2pAttributes, rawValue(id), joined(parts...));
}

template <class... Part>
ByteString attribute(WPSAttribute type, const Part&... parts) {
  return item(tlv::wpsAttributes, rawValue(type), joined(parts...));
}

/// Six bytes that must be there.
ByteView addressAt(const std::uint8_t* address);
ByteString bodyOf(const P2PDeviceType& type);

// These are empty for null.
ByteString optionalAddress(P2PAttribute id, const std::uint8_t* address);
ByteString optionalAttribute(const P2PNoticeOfAbsence* absence);
ByteString optionalAttribute(const P2PGroupClientList* clients);
ByteString optionalAttribute(const P2POperatingChannel* channel);
ByteString optionalAttribute(const P2PChannelList* channels);

ByteString deviceInfoAttribute(const P2PDeviceInfo* device);

/// What every WPS element begins with.
inline ByteString wpsVersionAttribute() { return attribute(WPSAttribute::version, wpsVersion); }

/// An array of as many elements as `content` needs. They may part in the middle of an attribute.
platform::Array splitOverElements(const ElementKind& kind, ByteView content);

}  // namespace wlanctl
