#pragma once

#include "PeerFabric/NANAttribute/Availability.h"
#include "PeerFabric/NANAttribute/Cluster.h"
#include "PeerFabric/NANAttribute/CountryCode.h"
#include "PeerFabric/NANAttribute/DataCluster.h"
#include "PeerFabric/NANAttribute/Datapath.h"
#include "PeerFabric/NANAttribute/DeviceCapability.h"
#include "PeerFabric/NANAttribute/DeviceLink.h"
#include "PeerFabric/NANAttribute/FurtherAvailability.h"
#include "PeerFabric/NANAttribute/MulticastScheduleChange.h"
#include "PeerFabric/NANAttribute/OtherNetworks.h"
#include "PeerFabric/NANAttribute/PublicAvailability.h"
#include "PeerFabric/NANAttribute/Ranging.h"
#include "PeerFabric/NANAttribute/Security.h"
#include "PeerFabric/NANAttribute/ServiceDescriptor.h"
#include "PeerFabric/NANAttribute/ServiceDescriptorExtension.h"
#include "PeerFabric/NANAttribute/ServiceIDList.h"
#include "PeerFabric/NANAttribute/UnalignedSchedule.h"
#include "PeerFabric/NANAttribute/VendorSpecific.h"

namespace peerlink::NANAttribute {

/// An attribute whose identifier is known and whose body is of no use to the daemon.
struct Unparsed {
  AttributeType type{};
  ByteString data;

  bool operator==(const Unparsed&) const = default;
};
BOOST_DESCRIBE_STRUCT(Unparsed, (), (type, data))

/// One attribute of a NAN frame or driver event: an identifier, a 16-bit length and a body.
///
/// To add a kind, describe its record, give it an `attributeType` and list it in `Body`. It needs a reader only if a
/// control bit or a count decides what follows. A body's reader sees no other bytes, and those it leaves are ignored.
class Attribute {
 public:
  using Body =
      std::variant<MasterIndication, Cluster, ServiceIDList, ServiceDescriptor, ConnectionCapability,
                   WLANInfrastructure, P2POperation, IBSS, Mesh, FurtherServiceDiscovery, FurtherAvailabilityMap,
                   CountryCode, Ranging, ClusterDiscovery, ServiceDescriptorExtension, DeviceCapability, Datapath,
                   Availability, DataCluster, DeviceLink, DeviceLinkQoS, UnalignedSchedule, RangingInformation,
                   RangingSetup, FineTimingMeasurementRangeReport, ElementContainer, ExtendedWLANInfrastructure,
                   ExtendedP2POperation, ExtendedIBSS, ExtendedMesh, CipherSuiteInformation, SecurityContextInformation,
                   SharedKeyDescriptor, MulticastScheduleChange, PublicAvailability, SubscribeServiceIDs,
                   DatapathExtension, CustomDeviceInformation, VendorSpecific, Unparsed>;

  template <class Kind>
    requires(std::same_as<Kind, Unparsed> || requires { Kind::attributeType; })
  Attribute(Kind body) : body_{std::in_place_type<Kind>, std::move(body)} {}

  // These are defined out of line, so that the code for forty alternatives is compiled only once.
  Attribute(const Attribute& other);
  Attribute(Attribute&& other) noexcept;
  Attribute& operator=(const Attribute& other);
  Attribute& operator=(Attribute&& other) noexcept;
  ~Attribute();
  bool operator==(const Attribute& other) const;

  /// Consumes the whole attribute before it parses it. An unknown identifier, or an unknown code in the body, throws
  /// `incorrectType`. Read a peer's attributes with `readList`, which skips such attributes.
  static Attribute read(BinaryDecoder& in);

  AttributeType attributeType() const;
  std::string description() const;

  /// The body if it is of this kind, else null.
  template <class Kind>
  const Kind* as() const {
    return std::get_if<Kind>(&body_);
  }
  template <class Kind>
  Kind* as() {
    return std::get_if<Kind>(&body_);
  }

 private:
  Body body_;
};

using List = std::vector<Attribute>;

/// Reads attributes up to the end and skips those with an identifier or a code that is unknown here. A truncated
/// attribute fails the list.
List readList(BinaryDecoder& in);

/// Gives the first body of this kind, or null. The body is const if the list is.
template <class Kind, class Attributes>
auto* first(Attributes& attributes) {
  const auto found = std::ranges::find_if(attributes, [](auto& each) { return each.template as<Kind>() != nullptr; });
  return found == attributes.end() ? nullptr : found->template as<Kind>();
}

/// These search by identifier, so `CustomDeviceInformation` counts as `vendorSpecific`.
const Attribute* first(const List& attributes, AttributeType type);
List filter(const List& attributes, AttributeType type);

}  // namespace peerlink::NANAttribute
