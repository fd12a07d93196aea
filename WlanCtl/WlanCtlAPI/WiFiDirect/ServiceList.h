#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Elements/ElementKind.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

namespace wlanctl {

/// The vendor-specific ANQP element of service discovery: an update indicator, then one TLV for each service. An object
/// describes one of its three forms.
struct ServiceList {
  static const ServiceList request;
  static const ServiceList response;
  static const ServiceList makerRequest;

  ElementKind vendor;  ///< The ANQP element has the same OUI and type as this information element.
  Fields header;       ///< The one-byte fields that precede the data in a TLV.
  const char* dataKey;
  const char* listKey;
  bool allowsEmptyData = true;  ///< Whether `dataKey` may hold empty data. The key may always be left out.
  /// The data of a TLV of this type is read as information elements.
  std::optional<std::uint8_t> typeWithElements{};

  /// Throws `std::invalid_argument` for a service that lacks a number, and for more than an element holds.
  ByteString write(std::uint16_t updateIndicator, const Array& services) const;
  /// Returns false unless `bytes` is exactly one well-formed element of this form.
  [[nodiscard]] bool read(ByteView bytes, Dictionary& into) const;

 private:
  ByteString writeService(const Value& service) const;
  Value readService(ByteView service) const;
};

}  // namespace wlanctl
