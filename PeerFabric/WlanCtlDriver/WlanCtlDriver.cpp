#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"

#include "PeerFabric/Channels/RecordValues.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/WlanCtlDriver/EventParser.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;
using platform::setFixedFieldText;

constexpr std::pair<Capability, WiFiDriverCapability> capabilityFlags[] = {
    {Capability::nan, WiFiDriverCapability::flag01},
    {Capability::fennel, WiFiDriverCapability::flag02},
    {Capability::nanDataTransfer, WiFiDriverCapability::flag04},
    {Capability::simultaneousDualBand, WiFiDriverCapability::flag08},
    {Capability::soloMode, WiFiDriverCapability::flag10},
    {Capability::reserved63, WiFiDriverCapability::flag20},
    {Capability::dfsProxy, WiFiDriverCapability::flag80},
};

WiFiDriverCapabilities capabilitiesOf(const DeviceCapabilities& bitmap) {
  WiFiDriverCapabilities capabilities;
  for (const auto& [bit, flag] : capabilityFlags) {
    if (platform::isBitSetInBytes(bitmap, rawValue(bit))) capabilities.insert(flag);
  }
  return capabilities;
}

/// The DFS flag is not taken from the record: like the 2.4 and 5 GHz flags, it follows from the channel's number.
ChannelInformation supportedChannelAt(const morvane80211_channels_info& info, std::size_t row) {
  // These three flags occur only in the list of supported channels.
  constexpr ChannelFlag indoorOnly{0x4000};
  constexpr ChannelFlag markedInBitmap{0x8000};
  constexpr ChannelFlag passive{0x10000};
  constexpr std::uint32_t bitmapMark = 0x100;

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

WlanCtlDriver::WlanCtlDriver(std::string interfaceName, WiFiInterfaceRole role,
                             std::shared_ptr<WlanCtlCommandSender> device)
    : DeviceBackedDriver{std::move(interfaceName), role, std::move(device)} {
  driverLogger.logInfo("Created {}", *this);
}

WlanCtlDriver::~WlanCtlDriver() {
  stopMonitoringEvents();
  driverLogger.logInfo("Destroyed {}", *this);
}

std::string WlanCtlDriver::description() const {
  return fmt::format("WlanCtlDriver[{}: {}]", interfaceRole(), interfaceName());
}

WiFiDriverCapabilities WlanCtlDriver::capabilities() const {
  if (!capabilities_) capabilities_ = capabilitiesOf(device().driverCapabilities());
  return *capabilities_;
}

std::shared_ptr<RadioDriver> WlanCtlDriver::createVirtualInterface(WiFiInterfaceRole role) {
  return std::make_shared<WlanCtlDriver>(createInterface(role), role, communicator().commandSender);
}

void WlanCtlDriver::deleteVirtualInterface() {
  if (interfaceRole() == WiFiInterfaceRole::infrastructure) throw WiFiError{Morvane80211Status::notSupported};
  if (interfaceRole() == WiFiInterfaceRole::lowLatency) {
    morvane80211_companion_Netlane_if_create record{.code = morvane80211_companion_Netlane_if_create::Code::remove};
    setFixedFieldText(record.if_name, interfaceName());
    set(Request::companionInterface, record);
  } else {
    morvane80211_virt_if_delete_data record{};
    setFixedFieldText(record.name, interfaceName());
    set(Request::virtualInterfaceDelete, record);
  }
}

void WlanCtlDriver::startMonitoringEvents(std::function<void(const DriverEvent&)> handler) {
  communicator().startMonitoringEvents(parseEvent, std::move(handler));
}

std::optional<CountryCode> WlanCtlDriver::countryCode() const {
  if (interfaceRole() == WiFiInterfaceRole::lowLatency) return CountryCode::xz;
  const auto letters = tryGet<decltype(morvane80211_country_code_data::cc)>(Request::countryCode);
  if (!letters) return std::nullopt;
  return CountryCode{(*letters)[0], (*letters)[1]};
}

void WlanCtlDriver::setCountryCode(CountryCode code) {
  set(Request::countryCode, morvane80211_country_code_data{.cc = {code.firstByte, code.secondByte}});
}

std::vector<ChannelInformation> WlanCtlDriver::supportedChannels() const {
  const auto info = getOrZeros<morvane80211_channels_info>(Request::channelsInfo);
  const auto count = usedPart(info.chanNum, info.numChanSpecs).size();
  std::vector<ChannelInformation> channels;
  for (std::size_t row = 0; row < count; ++row) channels.push_back(supportedChannelAt(info, row));
  return channels;
}

void WlanCtlDriver::postPeerPresence(WiFiAddress peer, const IPv6Address& address) {
  DeviceBackedDriver::postPeerPresence(peer, address);
  if (interfaceRole() != WiFiInterfaceRole::fennel) return;
  set(Request::postPresenceDone, morvane80211_fennel_ppp_done{.version = 1, .peerMac = peer.address});
}

void WlanCtlDriver::writeDriverLogMessage(std::string_view message) {
  constexpr std::uint64_t consoleFlags = 0x10000;  // Only the driver interprets these.
  const auto record = std::make_unique<morvane80211_debug_info>();
  setFixedFieldText(record->command, fmt::format("i -msg={}", message));
  record->flags = consoleFlags;
  set(Request::debugInfo, *record);
}

PreferenceDefaults::EnableUserspaceP2POptions WlanCtlDriver::userspaceP2POptions() const {
  return PreferenceDefaults::EnableUserspaceP2POptions{
      getOrZeros<morvane80211_userspace_p2p_options_t>(Request::userspaceP2POptions).flags};
}

void WlanCtlDriver::setUserspaceP2POptions(PreferenceDefaults::EnableUserspaceP2POptions options) {
  set(Request::userspaceP2POptions, morvane80211_userspace_p2p_options_t{.version = 1, .flags = options.rawValue});
}

platform::Dictionary WlanCtlDriver::scanResultDictionary(const WiFiNetwork& network) {
  return {
      {"SSID_STR", network.ssid},
      {"SSID", asBytes(network.ssid)},
      {"BSSID", network.bssid.address},
      {"CHANNEL", network.channelInfo.number()},
      {"CHANNEL_FLAGS", network.channelInfo.flags().rawValue},
  };
}

}  // namespace peerlink
