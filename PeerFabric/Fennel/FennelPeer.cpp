/*
 * Keeps the record of one peer up to date from the frames heard from it. An update first notes
 * signal strength and timing, then stores the latest parameters, and last decides whether the
 * frame's service responses replace the list of services. That decision relies on the stored
 * service parameter, so parameters must be kept before services are updated. A rebuild groups the
 * records by service name and carries instance identifiers over from the former list. The getters
 * at the end answer from the stored parameters, with defaults while nothing has been heard.
 */
#include "PeerFabric/Fennel/FennelPeer.h"

#include <map>

namespace peerlink {
namespace {

using namespace FennelActionFrame;
using DNSRecords::PTR, DNSRecords::SRV, DNSRecords::TXT;

/// The last record of each kind that a frame has for one instance.
struct InstanceRecords {
  std::optional<PTR> ptr;
  std::optional<TXT> txt;
  std::optional<SRV> srv;
};

// The pointers lead into the frame's attributes, which must outlive the call. The records
// themselves are copied into the table.
std::map<PTR, InstanceRecords> groupByInstance(std::span<const ServiceResponse* const> responses) {
  std::map<PTR, InstanceRecords> table;
  for (const auto* response : responses) {
    auto& records = table[response->name()];
    std::visit(Overloaded{[&](const PTR& ptr) { records.ptr = ptr; },  //
                          [&](const TXT& txt) { records.txt = txt; },  //
                          [&](const SRV& srv) { records.srv = srv; }},
               response->record);
  }
  return table;
}

}  // namespace

auto FennelPeer::update(const Frame& frame, const Header& header) -> std::optional<Services> {
  // Each band keeps its own value, so a frame on one band leaves the other's in place.
  if (header.channel.is2_4GHz()) average2_4RSSI = header.rssi;
  if (header.channel.is5GHz()) average5RSSI = header.rssi;
  const bool isEarly = frame.phyTransmissionTime < frame.targetTransmissionTime;
  // The times are unsigned, so an early frame would give a huge difference: 1000 - 1200 wraps to
  // 4294967096. Sent at 1200 for a target of 1000, the result is 200.
  syncContention = isEarly ? std::nullopt : std::optional{frame.phyTransmissionTime - frame.targetTransmissionTime};
  mactime = header.mactime;
  keepParameters(frame.attributes);
  ++numberOfActionFrames;
  lastUpdated = platform::now();
  return updateServices(frame.attributes);
}

void FennelPeer::keepParameters(Attributes attributes) {
  // An exact overload wins over the generic one, which drops everything else. A new attribute type
  // is therefore ignored here until it gets its own line. If a type occurs twice, the later one
  // stays.
  const Overloaded keep{
      [this](const DeprecatedElectionParameter& latest) { deprecatedElectionParameter = latest; },
      [this](const ElectionParameter& latest) { electionParameter = latest; },
      [this](const ServiceParameter& latest) { serviceParameter = latest; },
      [this](const SynchronizationParameter& latest) { synchronizationParameter = latest; },
      [this](const Arpa& latest) { arpa = latest; },
      [this](const DataPathState& latest) { dataPathStateParameter = latest; },
      [this](const NANSynchronization& latest) { nanSynchronization = latest; },
      [this](const Version& latest) { version = latest; },
      [this](const RealtimeGroup& latest) { realtimeGroup = latest; },
      [this](const PreferredChannels& latest) { preferredChannels = latest; },
      [](const auto&) {},
  };
  for (const auto& attribute : attributes) std::visit(keep, attribute.payload);
}

auto FennelPeer::updateServices(Attributes attributes) -> std::optional<Services> {
  // A service response counts only if the last update indicator before it is a new one.
  bool isUpdateWanted = !lastProcessedServiceUpdateIndicator;
  std::vector<const ServiceResponse*> responses;
  for (const auto& attribute : attributes) {
    if (const auto* parameter = std::get_if<ServiceParameter>(&attribute.payload)) {
      // With 7 processed last, responses behind another 7 are passed over and those behind an 8
      // are collected. Before any indicator is recorded, this comparison is true for every value.
      isUpdateWanted = parameter->serviceUpdateIndicator != lastProcessedServiceUpdateIndicator;
    }
    const auto* response = std::get_if<ServiceResponse>(&attribute.payload);
    if (response && isUpdateWanted) responses.push_back(response);
  }

  // A peer that has services but sent none will send them in a later frame, so its indicator is not yet recorded.
  const bool advertisesNothing = serviceParameter && serviceParameter->ssth.isEmpty();
  // By now the flag reflects the frame's last service parameter, so an old indicator there also
  // discards responses collected earlier.
  if (!isUpdateWanted || (responses.empty() && !advertisesNothing)) return std::nullopt;
  // Until a peer sends a service parameter nothing is recorded, and every frame with responses
  // rebuilds the list.
  if (serviceParameter) lastProcessedServiceUpdateIndicator = serviceParameter->serviceUpdateIndicator;
  auto former = std::exchange(advertisedServices, {});
  rebuildServices(responses, former);
  return former;
}

void FennelPeer::rebuildServices(Responses responses, const Services& former) {
  for (auto& [name, records] : groupByInstance(responses)) {
    // Without an SRV record a service is not listed, even if it was before, and its identifier is
    // released below.
    if (!records.srv) continue;
    // The 0 is a placeholder. It does not disturb the search below, which compares names alone.
    AdvertisedService service{0, records.ptr.value_or(name), std::move(records.txt), std::move(*records.srv)};
    const auto known = former.find(service);
    const bool isKnown = known != former.end();
    // A missing TXT record does not erase the one already known.
    if (isKnown && !service.advertisementInfo) service.advertisementInfo = known->advertisementInfo;
    const auto instanceID = isKnown ? known->instanceID : advertisedServiceIDPool_.allocate();
    // The pool had no identifier left, so the service is left out.
    if (!instanceID) continue;
    // Must be set before the insertion, because elements of a set are const.
    service.instanceID = *instanceID;
    advertisedServices.insert(std::move(service));
  }
  // Identifiers are released last, so that none passes from one service to another within one update.
  for (const auto& service : former) {
    if (!advertisedServices.contains(service)) advertisedServiceIDPool_.release(service.instanceID);
  }
}

CountryCode FennelPeer::countryCode() const {
  return dataPathStateParameter ? dataPathStateParameter->countryCode.value_or(CountryCode::xz) : CountryCode::xz;
}

ChannelInformation FennelPeer::infrastructureChannel() const {
  // Preferred channels take precedence over the data path state, whichever arrived last.
  if (preferredChannels) return preferredChannels->infrastructureChannel;
  if (!dataPathStateParameter) return ChannelInformation::none;
  return ChannelInformation{dataPathStateParameter->infraChannel.value_or(Channel::zero)};
}

bool FennelPeer::supportsSimultaneousDualBand() const {
  return dataPathStateParameter && dataPathStateParameter->supportsSimultaneousDualBand;
}

bool FennelPeer::supportsDFSProxy() const { return dataPathStateParameter && dataPathStateParameter->supportsDFSProxy; }

}  // namespace peerlink
