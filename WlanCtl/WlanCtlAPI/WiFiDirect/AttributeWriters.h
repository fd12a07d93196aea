#pragma once

#include "WlanCtl/Morvane80211WiFiDirect.h"
#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Elements/P2PAttribute.h"
#include "WlanCtl/WlanCtlAPI/Elements/WPSAttribute.h"
#include "platform/value/Value.h"

/// These functions build the attributes of P2P and WPS elements from a caller's records. Like those of Building.h, they
/// throw if something is missing or too long.
namespace wlanctl {

template <class... Part>
ByteString attribute(P2PAttribute id, const Part&... parts) {
  return item(tlv::p2pAttributes, rawValue(id), joined(parts...));
}

template <class... Part>
ByteString attribute(WPSAttribute type, const Part&... parts) {
  return item(tlv::wpsAttributes, rawValue(type), joined(parts...));
}

/// Views a six-byte address, and throws if it is null.
ByteView addressAt(const std::uint8_t* address);
ByteString bodyOf(const P2PDeviceType& type);

// These return no bytes for a null argument.
ByteString optionalAddress(P2PAttribute id, const std::uint8_t* address);
ByteString optionalAttribute(const P2PNoticeOfAbsence* absence);
ByteString optionalAttribute(const P2PGroupClientList* clients);
ByteString optionalAttribute(const P2POperatingChannel* channel);
ByteString optionalAttribute(const P2PChannelList* channels);

ByteString deviceInfoAttribute(const P2PDeviceInfo* device);

/// Every WPS element begins with this attribute.
inline ByteString wpsVersionAttribute() { return attribute(WPSAttribute::version, wpsVersion); }

/// Makes an array of as many elements as `content` needs. An attribute may be split between two elements.
platform::Array splitOverElements(const ElementKind& kind, ByteView content);

}  // namespace wlanctl
