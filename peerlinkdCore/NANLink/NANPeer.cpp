#include "peerlinkdCore/NANLink/NANPeer.h"

#include <bitset>

#include "PeerFabric/NAN/NANTimeouts.h"

namespace peerlink {
namespace {

using NANAttribute::Attribute, NANAttribute::ServiceDescriptor, NANAttribute::ServiceDescriptorExtension;
using ControlType = ServiceDescriptor::ControlType;
using Services = decltype(NANPeer::services);

/// A device answers for all its instances of a service within this time.
constexpr TimeInterval longestAnswer = 1s;

template <class Body>
void keep(const Attribute& attribute, std::optional<Body>& field) {
  if (const auto* body = attribute.as<Body>()) field = *body;
}

bool hasCommittedAvailability(const Attribute& attribute) {
  const auto* availability = attribute.as<NANAttribute::Availability>();
  return availability != nullptr && std::ranges::any_of(availability->availabilityEntries, [](const auto& entry) {
           return entry.control.contains(NANAvailabilityEntry::ControlFlag::committed);
         });
}

bool isInstanceOf(const NANPeer::Service& service, const NANServiceName::Hash& serviceID, ControlType kind) {
  const auto& descriptor = service.serviceDescriptor;
  return descriptor.serviceID == serviceID && descriptor.serviceControl.controlType() == kind;
}

/// Applies what one frame says about services. A follow-up comes in the same attributes as an announcement, but
/// carries a message: it only shows that its service is still there.
class ServiceUpdate {
 public:
  explicit ServiceUpdate(Services& services) : services_{services} {}

  void apply(const Attribute& attribute) {
    if (const auto* descriptor = attribute.as<ServiceDescriptor>()) apply(*descriptor);
    if (const auto* extension = attribute.as<ServiceDescriptorExtension>()) apply(*extension);
    if (const auto* list = attribute.as<NANAttribute::ServiceIDList>()) refresh(list->services, ControlType::publish);
    if (const auto* list = attribute.as<NANAttribute::SubscribeServiceIDs>()) {
      refresh(list->services, ControlType::subscribe);
    }
  }

 private:
  void apply(const ServiceDescriptor& descriptor) {
    const bool isFollowUp = descriptor.serviceControl.controlType() == ControlType::followUp;
    if (isFollowUp) followUps_.set(descriptor.instanceID);
    const auto found = services_.find(descriptor.instanceID);
    // An instance ID that now belongs to another service must not keep the former one's extension.
    if (found == services_.end() ||
        (!isFollowUp && found->second.serviceDescriptor.serviceID != descriptor.serviceID)) {
      services_.insert_or_assign(descriptor.instanceID, NANPeer::Service{descriptor});
      return;
    }
    found->second.lastUpdated = now_;
    if (isFollowUp) return;
    found->second.serviceDescriptor = descriptor;
    found->second.lastAnnounced = now_;
  }

  void apply(const ServiceDescriptorExtension& extension) {
    const auto found = services_.find(extension.instanceID);
    if (found == services_.end()) return;
    if (!followUps_.test(extension.instanceID)) found->second.serviceDescriptorExtension = extension;
    found->second.lastUpdated = now_;
  }

  /// A service ID list proves only that one instance of each service runs. An instance that has ended shows by its
  /// absence from the device's answers, so those that were announced together last are refreshed together.
  void refresh(const std::vector<NANServiceName::Hash>& serviceIDs, ControlType kind) {
    for (const auto& serviceID : serviceIDs) {
      TimePoint latest;
      for (const auto& [instanceID, service] : services_) {
        if (isInstanceOf(service, serviceID, kind)) latest = std::max(latest, service.lastAnnounced);
      }
      for (auto& [instanceID, service] : services_) {
        if (isInstanceOf(service, serviceID, kind) && latest - service.lastAnnounced <= longestAnswer) {
          service.lastUpdated = now_;
        }
      }
    }
  }

  Services& services_;
  std::bitset<256> followUps_;  // The index is the instance ID.
  const TimePoint now_ = now();
};

}  // namespace

void NANPeer::update(const NANAttribute::List& attributes) {
  ServiceUpdate serviceUpdate{services};
  for (const auto& attribute : attributes) {
    serviceUpdate.apply(attribute);
    keep(attribute, masterIndication);
    keep(attribute, clusterAttribute);
    keep(attribute, connectionCapability);
    keep(attribute, deviceCapability);
    keep(attribute, deviceLinkQoS);
    keep(attribute, extendedWLANInfrastructure);
    if (const auto* country = attribute.as<NANAttribute::CountryCode>()) countryCode = country->code;
  }
  // A radio that can be on two bands at once commits to one map for each.
  const auto committedMaps = std::ranges::count_if(attributes, hasCommittedAvailability);
  if (committedMaps > 0) supportsSimultaneousDualBand = committedMaps >= 2;
  lastUpdated = now();
}

void NANPeer::update(const NANBeacon& beacon, const NANBeacon::Metadata& metadata) {
  const auto timestamp = beacon.beaconHeader.timestamp;
  clusterID = beacon.frameHeader.destinationAddress;
  update(beacon.informationElement.attributes);
  // The anchor master leaves its beacon transmission time out, since that is the timestamp of the beacon itself.
  if (clusterAttribute && clusterAttribute->hopCount == 0) {
    clusterAttribute->anchorMasterBeaconTransmissionTime = static_cast<std::uint32_t>(timestamp);
  }
  lastBeacon = {metadata.channel, metadata.rssi, {timestamp}, metadata.tsf, lastUpdated};
}

const NANPeer::Service* NANPeer::service(std::uint8_t instanceID, const NANServiceName::Hash& serviceID) const {
  const auto found = services.find(instanceID);
  if (found == services.end() || isInstanceOf(found->second, serviceID, ControlType::subscribe)) return nullptr;
  return found->second.serviceDescriptor.serviceID == serviceID ? &found->second : nullptr;
}

std::size_t NANPeer::publishCount(const NANServiceName::Hash& serviceID) const {
  return std::ranges::count_if(
      services, [&](const auto& entry) { return isInstanceOf(entry.second, serviceID, ControlType::publish); });
}

NANPeer::Service::InfoMarker NANPeer::Service::infoMarker() const {
  const auto& extension = serviceDescriptorExtension;
  const auto& info = extension && extension->serviceInfo ? extension->serviceInfo : serviceDescriptor.serviceInfo;
  return {extension ? extension->serviceUpdateIndicator : std::nullopt, info};
}

bool NANPeer::Service::InfoMarker::differsFrom(const InfoMarker& earlier) const {
  if (updateIndicator != earlier.updateIndicator) return true;
  return (!updateIndicator || (info && earlier.info)) && info != earlier.info;
}

std::optional<P256PublicKey> NANPeer::Service::InfoMarker::publicKey() const {
  const auto attributes = info ? info->genericServiceProtocol() : std::nullopt;
  return attributes ? attributes->customAttributes().publicKey : std::nullopt;
}

bool NANPeer::Service::needsFollowUpDiscovery() const {
  return serviceDescriptorExtension && furtherServiceDiscoveryFunction(serviceDescriptorExtension->control) ==
                                           NANPublish::FurtherServiceDiscoveryFunction::followUp;
}

bool NANPeer::Service::AuthenticationStatus::isExpired() const {
  const bool isWaiting = !std::holds_alternative<Authenticated>(state) && !isBlacklisted();
  return isWaiting && now() - lastUpdated > authenticationStatusTimeout;
}

std::optional<NANPMK> NANPeer::Service::AuthenticationStatus::pmk() const {
  const auto* authenticated = std::get_if<Authenticated>(&state);
  return authenticated != nullptr ? std::optional{authenticated->pmk} : std::nullopt;
}

}  // namespace peerlink
