#include "PeerFabric/VendorDriver/VendorDriver.h"

#include <ranges>

#include "PeerFabric/VendorDriver/CommandRecords.h"
#include "PeerFabric/VendorDriver/VendorEvents.h"
#include "PeerFabric/WlanCtlDriver/NANRecords.h"
#include "PeerFabric/WlanCtlDriver/RecordFields.h"
#include "platform/text/Unicode.h"

namespace peerlink {

using vendor::Command;

VendorDriver::VendorDriver(std::string interfaceName, WiFiInterfaceRole role,
                           std::shared_ptr<VendorCommandSender> device)
    : DeviceBackedDriver{std::move(interfaceName), role, device}, commandSender_{std::move(device)} {
  driverLogger.logInfo("Created {}", *this);
}

VendorDriver::~VendorDriver() {
  stopMonitoringEvents();
  driverLogger.logInfo("Destroyed {}", *this);
}

std::string VendorDriver::description() const {
  return fmt::format("VendorDriver[{}: {}]", interfaceRole(), interfaceName());
}

std::shared_ptr<RadioDriver> VendorDriver::createVirtualInterface(WiFiInterfaceRole role) {
  return std::make_shared<VendorDriver>(createInterface(role), role, commandSender_);
}

std::vector<DriverEvent> VendorDriver::parseVendorEvent(ByteView event) {
  std::vector<DriverEvent> events;
  try {
    if (auto nanEvent = vendor::readEvent(event)) events.emplace_back(std::move(*nanEvent));
  } catch (const WiFiError& error) {
    driverLogger.logError("Failed to parse event {}: {}", Deferred{[&] { return hexString(event); }}, error);
  }
  return events;
}

vendor::Payload VendorDriver::sendNANIovar(Command command, ByteView payload, Direction direction) const {
  using Batch = vendor::iov_batch_buf;
  constexpr char name[] = "nan";
  constexpr std::size_t statusSize = sizeof(Batch::optionsOrStatus);

  const Batch request{.is_set = direction == Direction::set,
                      .id = command,
                      .length = narrowed<std::uint16_t>(statusSize + payload.size())};
  vendor::Payload buffer(sizeof name + sizeof request + alignedUp(payload.size(), vendor::alignment));
  const auto batch = buffer.mutableBytes().subspan(sizeof name);
  const auto payloadRoom = batch.subspan(sizeof request);
  platform::copyPrefix(buffer.mutableBytes(), platform::bytesOf(name));
  platform::copyPrefix(batch, platform::bytesOf(request));
  platform::copyPrefix(payloadRoom, payload);

  // The log never shows the payload, which may hold a key.
  const Deferred summary{
      [&] { return fmt::format("[{}] {}: {} ({} bytes)", direction, name, rawValue(command), payload.size()); }};
  try {
    commandSender_->sendIovar(buffer.mutableBytes(), direction, interfaceName());
  } catch (const WiFiError& error) {
    driverLogger.logError("Error {} while sending {}", error, summary);
    throw;
  }

  const auto reply = load<Batch>(batch);
  if (reply.optionsOrStatus != 0) {
    driverLogger.logError("Error returned in command status: {} {}", reply.optionsOrStatus, summary);
    throw WiFiError::morvane80211(reply.optionsOrStatus);
  }
  const auto replySize = std::max<std::size_t>(reply.length, statusSize) - statusSize;
  if (replySize > payloadRoom.size()) {
    driverLogger.logError("Error while parsing returned command: {}", reply.optionsOrStatus);
    throwLengthOutOfBounds();
  }
  return vendor::Payload{payloadRoom.first(replySize)};
}

/// The zeros that are sent give the chip room for its answer.
template <class Value>
Value VendorDriver::getValue(Command command) const {
  return load<Value>(sendNANIovar(command, ByteString(sizeof(Value)), Direction::get).bytes());
}

template <class Value>
std::optional<Value> VendorDriver::tryGetValue(Command command) const {
  return answerTo([&] { return getValue<Value>(command); });
}

template <class Value>
void VendorDriver::setValue(Command command, const Value& value) const {
  sendNANIovar(command, platform::bytesOf(value), Direction::set);
}

void VendorDriver::setPayload(Command command, const vendor::Payload& payload) const {
  sendNANIovar(command, payload.bytes(), Direction::set);
}

std::string VendorDriver::queryCapabilityString() const {
  std::array<char, 1024> buffer{"cap"};
  commandSender_->sendIovar(platform::mutableBytesOf(buffer), Direction::get, interfaceName());
  const auto text = platform::fixedFieldText(buffer).value_or("");
  return platform::isValidUTF8(text) ? text : "";
}

WiFiDriverCapabilities VendorDriver::capabilities() const {
  if (capabilities_) return *capabilities_;
  capabilities_.emplace();
  try {
    const auto text = queryCapabilityString();
    for (const auto part : std::views::split(text, ' ')) {
      const std::string_view word{part.begin(), part.end()};
      if (word == "nan") capabilities_->insert(WiFiDriverCapability::flag01);
      if (word == "fennel") capabilities_->insert(WiFiDriverCapability::flag02);
      if (word == "dualband") capabilities_->insert(WiFiDriverCapability::flag08);
      if (word == "evt_ext") vendorCapabilities_.insert(Capability::extendedEvents);
    }
  } catch (const WiFiError&) {
    // A chip that does not answer offers nothing.
  }
  return *capabilities_;
}

NANDriverCapabilities VendorDriver::nanCapabilities() const {
  // Only the chip interprets these flags and the parameter.
  constexpr std::uint32_t startFlags = 0x00E5'007F, moreStartFlags = 0x0000'0441, startParameter = 20;
  // The mask holds the events 3, 5 to 10, 20, 21, 23 to 37, 44, 47 and 48.
  constexpr vendor::EventMask events{.mask = {0xE8, 0x07, 0xB0, 0xFF, 0x3F, 0x90, 0x01}};

  setValue(Command::initialize, true);
  setValue(Command::flags, getValue<std::uint32_t>(Command::flags) | startFlags);
  auto more = getValue<vendor::wl_nan_cfg_ctrl2>(Command::moreFlags);
  more.flags1 |= moreStartFlags;
  setValue(Command::moreFlags, more);
  setValue(Command::eventMask, events);
  setValue(Command::startParameter, startParameter);
  throw WiFiError{Morvane80211Status::notSupported};
}

std::optional<bool> VendorDriver::isNANEnabled() const {
  const auto state = tryGetValue<std::uint8_t>(Command::enable);
  return state ? std::optional{*state == 1} : std::nullopt;
}

void VendorDriver::setNANEnabled(bool isEnabled) { setValue(Command::enable, isEnabled); }

std::optional<WiFiAddress> VendorDriver::clusterID() const { return tryGetValue<WiFiAddress>(Command::clusterID); }

void VendorDriver::setClusterID(WiFiAddress clusterID) { setValue(Command::clusterID, clusterID); }

std::optional<NANAttribute::MasterIndication> VendorDriver::masterPreference() const {
  const auto metric = tryGetValue<vendor::wl_nan_election_metric_config>(Command::electionMetric);
  if (!metric) return std::nullopt;
  return NANAttribute::MasterIndication{.masterPreference = metric->master_pref, .randomFactor = metric->random_factor};
}

void VendorDriver::setMasterPreference(NANAttribute::MasterIndication metric) {
  setValue(Command::electionMetric, vendor::wl_nan_election_metric_config{.random_factor = metric.randomFactor,
                                                                          .master_pref = metric.masterPreference});
}

NANAwakeDWPeriods VendorDriver::dwAwakePeriod() const {
  using Periods = vendor::wl_nan_awake_dws;
  const auto periods = tryGetValue<Periods>(Command::awakeDiscoveryWindows).value_or(Periods{});
  return {awakeIntervalOf(periods.dw_interval_2g), awakeIntervalOf(periods.dw_interval_5g)};
}

void VendorDriver::setDWAwakePeriod(NANAwakeDWPeriods periods) {
  setValue(Command::awakeDiscoveryWindows, vendor::wl_nan_awake_dws{.dw_interval_2g = rawValue(periods.on2_4GHz),
                                                                    .dw_interval_5g = rawValue(periods.on5GHz)});
}

bool VendorDriver::hostElection() const {
  const auto state = tryGetValue<std::uint8_t>(Command::hostElection);
  return !state || *state != 0;
}

void VendorDriver::setHostElection(bool isEnabled) { setValue(Command::hostElection, isEnabled); }

void VendorDriver::publish(const NANPublish::Configuration& configuration) {
  setPayload(Command::publish, vendor::publishPayload(configuration));
}

void VendorDriver::cancelPublish(std::uint8_t instanceID) { setValue(Command::cancelPublish, instanceID); }

void VendorDriver::subscribe(const NANSubscribe::Configuration& configuration) {
  setPayload(Command::subscribe, vendor::subscribePayload(configuration));
}

void VendorDriver::cancelSubscribe(std::uint8_t instanceID) { setValue(Command::cancelSubscribe, instanceID); }

void VendorDriver::transmitFollowUp(ByteView serviceInfo, std::uint8_t localInstanceID, WiFiAddress peerAddress,
                                    std::uint8_t peerInstanceID) {
  setPayload(Command::followUp, vendor::followUpPayload(serviceInfo, localInstanceID, peerAddress, peerInstanceID));
}

void VendorDriver::transmitOutOfBandActionFrame(const NANActionFrame& frame, WiFiAddress source,
                                                WiFiAddress destination, WiFiAddress bssid, NANBitmap::Band band) {
  setPayload(Command::outOfBandFrame, vendor::outOfBandFramePayload(frame, source, destination, bssid, band));
}

// The chip takes a datapath's request and response as gets. Its answers to them are not needed.
void VendorDriver::requestDatapath(const NANDatapath::Configuration& configuration) {
  sendNANIovar(Command::datapathRequest, vendor::datapathRequestPayload(configuration).bytes(), Direction::get);
}

void VendorDriver::respondToDatapath(const NANDatapath::ResponseConfiguration& configuration) {
  sendNANIovar(Command::datapathResponse, vendor::datapathResponsePayload(configuration).bytes(), Direction::get);
}

void VendorDriver::confirmDatapath(const NANDatapath::ConfirmationConfiguration& configuration) {
  setValue(Command::datapathConfirm,
           vendor::wl_nan_dp_conf{.lndp_id = configuration.instanceID,
                                  .status = configuration.status != NANDatapath::Status::rejected});
}

void VendorDriver::terminateDatapath(std::uint8_t instanceID, WiFiAddress initiatorDataAddress) {
  setValue(Command::datapathEnd, vendor::wl_nan_dp_end{.lndp_id = instanceID, .mac_addr = initiatorDataAddress});
}

void VendorDriver::setAvailability(const std::vector<NANAttribute::Availability>& maps) {
  for (const auto& map : maps) setPayload(Command::availability, vendor::availabilityPayload(map));
}

void VendorDriver::forceDiscoveryBeaconTransmission(
    const std::optional<NANDiscoveryBeaconTransmissionSchedule>& schedule) {
  constexpr std::uint32_t forcesBeacons = 0x0010'0000;
  constexpr std::uint16_t ordinaryInterval = 100;  // In time units.
  // These two can fail, so they are made before the chip is changed.
  const auto interval = schedule ? narrowed<std::uint16_t>(schedule->beaconInterval.rawValue) : ordinaryInterval;
  const auto slots = schedule ? vendor::discoveryBeaconSlotsPayload(schedule->entries) : vendor::Payload{};

  const auto flags = getValue<std::uint32_t>(Command::flags);
  setValue(Command::flags, schedule ? flags | forcesBeacons : flags & ~forcesBeacons);
  setValue(Command::discoveryBeaconInterval, interval);
  if (!slots.empty()) setPayload(Command::discoveryBeaconSlots, slots);
}

FennelPreferredChannels VendorDriver::preferredChannels() const {
  return {ChannelInformation::none, ChannelInformation::none, ChannelInformation::none};
}

}  // namespace peerlink
