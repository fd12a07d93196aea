/*
 * Carries out the driver operations of one network interface by handing each to the part that can
 * do it. `communicator_` knows the interface's name and role and delivers its events. Link state
 * and addresses go by name to functions of `NetworkInterfaces`, while neighbour entries, the
 * infrastructure link, Internet sharing and soft error reports go through `device()`. What remains
 * is exchanged as records, each under its `Request`. No setting is cached here; `WiFiInterface`
 * keeps the copies that its readers use.
 */
#include "PeerFabric/WlanCtlDriver/DeviceBackedDriver.h"

#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/MorvaneDevice/InfrastructureLink.h"
#include "PeerFabric/MorvaneDevice/InternetSharing.h"
#include "PeerFabric/MorvaneDevice/NetworkInterfaces.h"
#include "PeerFabric/MorvaneDevice/SoftErrorReporter.h"
#include "PeerFabric/WlanCtlDriver/EventParser.h"
#include "platform/drvbus/DriverRecords.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;
using platform::setFixedFieldText;

/// The DFS flag is not taken from the record: like the 2.4 and 5 GHz flags, it follows from the channel's number.
ChannelInformation supportedChannelAt(const morvane80211_channels_info& info, std::size_t row) {
  // These three flags occur only in the list of supported channels.
  constexpr ChannelFlag indoorOnly{0x4000};
  constexpr ChannelFlag markedInBitmap{0x8000};
  constexpr ChannelFlag passive{0x10000};
  // A mask for a single bit: a `chanBitmap` value of 0x124 contains it and 0x024 does not.
  constexpr std::uint32_t bitmapMark = 0x100;

  // The record has a separate array for each property, and the same row in all of them describes
  // one channel. Any nonzero element counts as set.
  ChannelInformation::Flags flags;
  flags.set(ChannelFlag::width40MHz, info.support40MHz[row] != 0);
  flags.set(ChannelFlag::width80MHz, info.support80MHz[row] != 0);
  flags.set(ChannelFlag::band6GHz, info.is6G[row] != 0);
  flags.set(indoorOnly, info.indoorRestricted[row] != 0);
  flags.set(markedInBitmap, (info.chanBitmap[row] & bitmapMark) != 0);
  flags.set(passive, info.passive[row] != 0);
  return ChannelInformation{info.chanNum[row], flags};
}

}  // namespace

// Gives the name of the new interface. A low-latency interface is made for this driver's own
// interface, whose name is passed along; for other roles the device needs just the role.
std::string DeviceBackedDriver::createInterface(WiFiInterfaceRole role) {
  if (role == WiFiInterfaceRole::infrastructure) throw WiFiError{Morvane80211Status::notSupported};
  const auto name = role == WiFiInterfaceRole::lowLatency ? device().createLowLatencyInterface(interfaceName())
                                                          : device().createVirtualInterface(role);
  // A device that gives no name is reported with the same status as a role that cannot be created,
  // so the caller never gets an empty result.
  if (!name) throw WiFiError{Morvane80211Status::notSupported};
  return *name;
}

WiFiInterfaceRole DeviceBackedDriver::interfaceRole() const { return communicator_.interfaceRole; }

// The reference leads into the communicator, so whoever may outlive it needs a copy.
const std::string& DeviceBackedDriver::interfaceName() const { return communicator_.interfaceName; }

void DeviceBackedDriver::stopMonitoringEvents() { communicator_.stopMonitoringEvents(); }

std::optional<WiFiInterfaceLinkState> DeviceBackedDriver::linkState() const {
  return NetworkInterfaces::linkState(interfaceName());
}

// A failure has to leave here as a `WiFiError`, because `MutableDriverProperty` catches that type
// alone when it writes through this call.
void DeviceBackedDriver::setLinkState(WiFiInterfaceLinkState state) {
  NetworkInterfaces::setLinkState(interfaceName(), state);
}

std::optional<WiFiAddress> DeviceBackedDriver::macAddress() const {
  return NetworkInterfaces::macAddress(interfaceName());
}

void DeviceBackedDriver::setMACAddress(WiFiAddress address) {
  NetworkInterfaces::setMACAddress(interfaceName(), address);
}

std::optional<IPv4Address> DeviceBackedDriver::ipv4Address() const {
  return NetworkInterfaces::ipv4Address(interfaceName());
}

// No address is a value of its own: setting the `ipv4Address` property to none arrives here as
// `std::nullopt`.
void DeviceBackedDriver::setIPv4Address(std::optional<IPv4Address> address) {
  NetworkInterfaces::setIPv4Address(interfaceName(), address);
}

std::vector<IPv6Address> DeviceBackedDriver::ipv6Addresses() const {
  return NetworkInterfaces::ipv6Addresses(interfaceName());
}

// The property hands over its complete new list, even if `modify` has added just one address.
void DeviceBackedDriver::setIPv6Addresses(const std::vector<IPv6Address>& addresses) {
  NetworkInterfaces::setIPv6Addresses(interfaceName(), addresses);
}

void DeviceBackedDriver::addMulticastAddress(WiFiAddress address) {
  NetworkInterfaces::addMulticastAddress(interfaceName(), address);
}

void DeviceBackedDriver::removeMulticastAddress(WiFiAddress address) {
  NetworkInterfaces::removeMulticastAddress(interfaceName(), address);
}

// The index may belong to any interface, so this driver's own name plays no part.
std::optional<std::string> DeviceBackedDriver::interfaceNameForIndex(std::uint32_t index) const {
  return NetworkInterfaces::interfaceNameForIndex(index);
}

// `NeighborDiscoveryTable` calls this for the first user of an entry, and takes a return without
// an exception to mean that the entry exists.
void DeviceBackedDriver::postPeerPresence(WiFiAddress peer, const IPv6Address& address) {
  device().networkInterfaces().addNeighbor(interfaceName(), peer, address);
}

// If this throws, the table keeps its entry, so that the removal can be asked for again.
void DeviceBackedDriver::postPeerAbsence(WiFiAddress peer, const IPv6Address& address) {
  device().networkInterfaces().removeNeighbor(interfaceName(), peer, address);
}

void DeviceBackedDriver::removeAllNeighborEntries() {
  device().networkInterfaces().removeAllNeighborEntries(interfaceName());
}

// The counterpart of `createInterface`, but for the interface that this driver itself stands for.
// The role decides which of two records asks for the removal, and the infrastructure interface is
// refused, as it is on creation.
void DeviceBackedDriver::deleteVirtualInterface() {
  if (interfaceRole() == WiFiInterfaceRole::infrastructure) throw WiFiError{Morvane80211Status::notSupported};
  if (interfaceRole() == WiFiInterfaceRole::lowLatency) {
    // The record's code says what to do with the companion interface, so it must be set to
    // `remove` here.
    morvane80211_companion_Netlane_if_create record{.code = morvane80211_companion_Netlane_if_create::Code::remove};
    setFixedFieldText(record.if_name, interfaceName());
    set(Request::companionInterface, record);
  } else {
    morvane80211_virt_if_delete_data record{};
    setFixedFieldText(record.name, interfaceName());
    set(Request::virtualInterfaceDelete, record);
  }
}

void DeviceBackedDriver::startMonitoringEvents(std::function<void(const DriverEvent&)> handler) {
  // `parseEvent` goes along with the handler, which is written for `DriverEvent` values and not
  // for raw events.
  communicator_.startMonitoringEvents(parseEvent, std::move(handler));
}

// None means that the driver gave no answer, and `WiFiInterface` then starts with `xz`. A
// low-latency interface gives `xz` at once, without a request.
std::optional<CountryCode> DeviceBackedDriver::countryCode() const {
  if (interfaceRole() == WiFiInterfaceRole::lowLatency) return CountryCode::xz;
  const auto letters = tryGet<decltype(morvane80211_country_code_data::cc)>(Request::countryCode);
  if (!letters) return std::nullopt;
  // The two letters are taken in order, so 'D' and 'E' become the code DE.
  return CountryCode{(*letters)[0], (*letters)[1]};
}

void DeviceBackedDriver::setCountryCode(CountryCode code) {
  set(Request::countryCode, morvane80211_country_code_data{.cc = {code.firstByte, code.secondByte}});
}

std::vector<ChannelInformation> DeviceBackedDriver::supportedChannels() const {
  const auto info = getOrZeros<morvane80211_channels_info>(Request::channelsInfo);
  // The size of the used part limits the loop, and not the bare number from the record. The same
  // row then indexes the other arrays in `supportedChannelAt`. If no channels are in use, the list
  // is empty.
  const auto count = usedPart(info.chanNum, info.numChanSpecs).size();
  std::vector<ChannelInformation> channels;
  for (std::size_t row = 0; row < count; ++row) channels.push_back(supportedChannelAt(info, row));
  return channels;
}

// The message travels as the text of a debug command: "awake" becomes "i -msg=awake".
void DeviceBackedDriver::writeDriverLogMessage(std::string_view message) {
  constexpr std::uint64_t consoleFlags = 0x10000;  // Only the driver interprets these.
  // `make_unique` zeroes the record, so the fields that are not set below go out as zeros.
  const auto record = std::make_unique<morvane80211_debug_info>();
  setFixedFieldText(record->command, fmt::format("i -msg={}", message));
  record->flags = consoleFlags;
  set(Request::debugInfo, *record);
}

// The flags are wrapped as they come, and zeros mean that no option is set.
PreferenceDefaults::EnableUserspaceP2POptions DeviceBackedDriver::userspaceP2POptions() const {
  return PreferenceDefaults::EnableUserspaceP2POptions{
      getOrZeros<morvane80211_userspace_p2p_options_t>(Request::userspaceP2POptions).flags};
}

void DeviceBackedDriver::setUserspaceP2POptions(PreferenceDefaults::EnableUserspaceP2POptions options) {
  set(Request::userspaceP2POptions, morvane80211_userspace_p2p_options_t{.version = 1, .flags = options.rawValue});
}

// This and the calls below, down to `setVidcastingOverInfrastructure`, go to the device's
// infrastructure link whatever role this driver's interface has.
void DeviceBackedDriver::setNetworkChangeHandler(std::function<void(const std::optional<WiFiNetwork>&)> handler) {
  device().infrastructure().setNetworkChangeHandler(std::move(handler));
}

void DeviceBackedDriver::removeNetworkChangeHandler() { device().infrastructure().removeNetworkChangeHandler(); }

void DeviceBackedDriver::setPowerChangeHandler(std::function<void(bool isOn)> handler) {
  device().infrastructure().setPowerChangeHandler(std::move(handler));
}

bool DeviceBackedDriver::power() const { return device().infrastructure().power(); }

std::optional<WiFiNetwork> DeviceBackedDriver::currentNetwork() const {
  return device().infrastructure().currentNetwork();
}

std::optional<WiFiNetwork> DeviceBackedDriver::homeNetwork() const { return device().infrastructure().homeNetwork(); }

// The password stays optional all the way, so a missing one remains distinct from an empty one.
void DeviceBackedDriver::associate(const std::string& ssid, const std::optional<std::string>& password) {
  device().infrastructure().associate(ssid, password);
}

void DeviceBackedDriver::disableInfrastructure(InfrastructureDisableReason reason) {
  device().infrastructure().disableInfrastructure(reason);
}

void DeviceBackedDriver::enableInfrastructure(InfrastructureDisableReason reason) {
  device().infrastructure().enableInfrastructure(reason);
}

void DeviceBackedDriver::setLinkRecoveryDisabled(bool isDisabled) {
  device().infrastructure().setLinkRecoveryDisabled(isDisabled);
}

void DeviceBackedDriver::setVidcastingOverInfrastructure(bool isVidcasting) {
  device().infrastructure().setVidcastingOverInfrastructure(isVidcasting);
}

// Both interface names come from the caller; neither is filled in from this driver's own
// interface. The handlers are moved on, and no copy of them stays here.
void DeviceBackedDriver::startProvidingInternetSharing(const std::string& upstreamInterface,
                                                       const std::string& sharingInterface, FailureHandler onFailure,
                                                       StartedHandler onStarted) {
  device().internetSharing().startProvidingInternetSharing(upstreamInterface, sharingInterface, std::move(onFailure),
                                                           std::move(onStarted));
}

void DeviceBackedDriver::stopProvidingInternetSharing() { device().internetSharing().stopProvidingInternetSharing(); }

void DeviceBackedDriver::startRequestingInternetSharing(const std::string& sharingInterface, FailureHandler onFailure,
                                                        std::function<void()> onSatisfied) {
  device().internetSharing().startRequestingInternetSharing(sharingInterface, std::move(onFailure),
                                                            std::move(onSatisfied));
}

void DeviceBackedDriver::stopRequestingInternetSharing() { device().internetSharing().stopRequestingInternetSharing(); }

// The service is turned into its description here, so the reporter gets text and plain values
// instead of the report.
void DeviceBackedDriver::reportLeakedServiceRegistration(const FennelSoftErrorReport& report) {
  device().softErrorReporter().reportLeakedServiceRegistration(report.service.description(), report.anomalyBitmap,
                                                               report.wantsProblemReport);
}

// The limit is the size in bytes of the record's `info` field. It is known at compile time and
// needs no request, and it follows the record's definition if that changes.
std::size_t DeviceBackedDriver::maximumServiceInfoSize() const { return sizeof(morvane80211_nan_service_info::info); }

}  // namespace peerlink
