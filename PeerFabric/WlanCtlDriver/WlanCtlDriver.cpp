#include "PeerFabric/WlanCtlDriver/WlanCtlDriver.h"

#include "PeerFabric/Logging/LogCategory.h"

namespace peerlink {
namespace {

using namespace platform::drvbus;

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

void WlanCtlDriver::postPeerPresence(WiFiAddress peer, const IPv6Address& address) {
  DeviceBackedDriver::postPeerPresence(peer, address);
  if (interfaceRole() != WiFiInterfaceRole::fennel) return;
  try {
    set(Request::postPresenceDone, morvane80211_fennel_ppp_done{.version = 1, .peerMac = peer.address});
  } catch (const WiFiError&) {
    postPeerAbsence(peer, address);  // The caller keeps no record of a presence that was refused.
    throw;
  }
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
