#pragma once

#include "PeerFabric/Addresses/NANBloomFilter.h"
#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/Bytes/BitSet.h"
#include "PeerFabric/NAN/NANServiceName.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANService/NANServiceInfo.h"

namespace peerlink::NANAttribute {

/// The service descriptor attribute (SDA). In a service discovery frame (SDF) it carries one publish, subscribe or
/// follow-up message: which service, which instances, and who is to answer.
struct ServiceDescriptor {
  static constexpr auto attributeType = AttributeType::serviceDescriptor;

  enum class ControlType : std::uint8_t { publish, subscribe, followUp, reserved };
  BOOST_DESCRIBE_NESTED_ENUM(ControlType, publish, subscribe, followUp, reserved)

  enum class ControlFlag : std::uint8_t {
    matchingFilterPresent = 0x04,
    serviceResponseFilterPresent = 0x08,
    serviceInfoPresent = 0x10,
    discoveryRangeLimited = 0x20,
    bindingBitmapPresent = 0x40,
    reserved = 0x80,
  };

  struct Control : BitSet<ControlFlag> {
    using enum ControlFlag;

    ControlType controlType() const { return ControlType(bits<0, 2>(rawValue)); }
  };

  /// The first byte of a service response filter (SRF).
  struct ServiceResponseFilterControl {
    enum class FilterType : std::uint8_t { addressSet, bloomFilter };

    std::uint8_t rawValue{};

    static constexpr ServiceResponseFilterControl of(FilterType type, bool include, std::uint8_t bloomFilterIndex) {
      return {static_cast<std::uint8_t>(setBits<0, 1, std::uint8_t>(type) | setBits<1, 1, std::uint8_t>(include) |
                                        setBits<2, 2, std::uint8_t>(bloomFilterIndex))};
    }

    FilterType filterType() const { return FilterType(bits<0, 1>(rawValue)); }
    bool include() const { return bits<1, 1>(rawValue) != 0; }
    std::uint8_t bloomFilterIndex() const { return bits<2, 2>(rawValue); }
  };

  /// An SRF that lists addresses. With `include` only those devices are to answer, and without it all others.
  struct ServiceFilterControl {
    std::vector<WiFiAddress> addresses;
    bool include{};

    bool operator==(const ServiceFilterControl&) const = default;
  };
  using ServiceResponseFilter = std::variant<ServiceFilterControl, NANBloomFilter>;

  NANServiceName::Hash serviceID;
  std::uint8_t instanceID{};
  /// The instance of the receiver that this message answers.
  std::uint8_t requestorInstanceID{};
  Control serviceControl;
  std::optional<std::uint16_t> bindingBitmap;
  std::optional<std::vector<ByteString>> matchingFilters;
  std::optional<ServiceResponseFilter> serviceFilterControl;
  std::optional<NANServiceInfo> serviceInfo;

  static ServiceDescriptor read(BinaryDecoder& in);
  bool operator==(const ServiceDescriptor&) const = default;
};
BOOST_DESCRIBE_STRUCT(ServiceDescriptor::ServiceFilterControl, (), (addresses, include))
BOOST_DESCRIBE_STRUCT(ServiceDescriptor, (),
                      (serviceID, instanceID, requestorInstanceID, serviceControl, bindingBitmap, matchingFilters,
                       serviceFilterControl, serviceInfo))

}  // namespace peerlink::NANAttribute
