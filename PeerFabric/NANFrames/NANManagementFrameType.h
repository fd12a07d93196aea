#pragma once

#include "PeerFabric/NANAttribute/ServiceDescriptor.h"

namespace peerlink {

enum class NANActionFrameSubtype : std::uint8_t {
  rangingRequest = 1,
  rangingResponse = 2,
  rangingTermination = 3,
  rangingReport = 4,
  datapathRequest = 5,
  datapathResponse = 6,
  datapathConfirm = 7,
  datapathKeyInstall = 8,
  datapathTerminate = 9,
  scheduleRequest = 10,
  scheduleResponse = 11,
  scheduleConfirm = 12,
  scheduleUpdateNotification = 13,
  vendorSpecificActionFrame = 0xDD,
};
BOOST_DESCRIBE_ENUM(NANActionFrameSubtype, rangingRequest, rangingResponse, rangingTermination, rangingReport,
                    datapathRequest, datapathResponse, datapathConfirm, datapathKeyInstall, datapathTerminate,
                    scheduleRequest, scheduleResponse, scheduleConfirm, scheduleUpdateNotification,
                    vendorSpecificActionFrame)

/// The kind of a NAN frame: a service discovery frame (SDF) or a NAN action frame (NAF). In frames and in the driver's
/// events it takes two bytes, an OUI type and a subtype.
struct NANManagementFrameType {
  using ServiceDiscovery = NANAttribute::ServiceDescriptor::ControlType;
  using Action = NANActionFrameSubtype;

  static constexpr std::uint8_t serviceDiscoveryOUIType = 0x13;
  static constexpr std::uint8_t actionOUIType = 0x18;

  std::variant<ServiceDiscovery, Action> subtype;

  constexpr NANManagementFrameType() = default;
  constexpr NANManagementFrameType(ServiceDiscovery message) : subtype{message} {}
  constexpr NANManagementFrameType(Action action) : subtype{action} {}

  /// None when the pair names no kind.
  static std::optional<NANManagementFrameType> fromOUIType(std::uint8_t ouiType, std::uint8_t subtype);

  static NANManagementFrameType read(BinaryDecoder& in);
  void write(BinaryEncoder& out) const;
  std::string description() const { return textOf(subtype); }
  bool operator==(const NANManagementFrameType&) const = default;
};

}  // namespace peerlink
