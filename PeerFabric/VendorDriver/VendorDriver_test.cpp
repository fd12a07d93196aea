#include "PeerFabric/VendorDriver/VendorDriver.h"

#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink {
namespace {

using standins::radio::VirtualRadio;
using testing::ElementsAre;
using testing::IsEmpty;

/// Answers the vendor's buffers on a virtual radio. It knows none of the driver's records, only their offsets.
class VendorChip {
 public:
  struct Reply {
    ByteString payload;
    std::uint32_t status = 0;
    std::optional<std::uint16_t> length;  ///< Replaces the true length.
  };

  std::string capabilities;
  std::map<int, Reply> replies;  ///< Other sub-commands succeed without a payload.
  std::vector<ByteString> buffers;

  explicit VendorChip(VirtualRadio& radio) {
    for (const auto direction : {standins::radio::Direction::get, standins::radio::Direction::set}) {
      radio.script(platform::drvbus::Request{-1}, direction, [this](auto& call) { return answer(call); });
    }
  }

  /// Gives the sub-commands since the last call, in the form of `gets` and `sets`.
  std::vector<std::string> takeCommands() { return std::exchange(commands_, {}); }

  static std::string gets(int id, ByteView payload) { return fmt::format("get {} {}", id, hexString(payload)); }
  static std::string sets(int id, ByteView payload) { return fmt::format("set {} {}", id, hexString(payload)); }

 private:
  std::int32_t answer(standins::radio::Call& call) {
    buffers.push_back(copyOf(call.input));
    call.outputSize = call.output.size();
    if (asText(call.input).starts_with("cap")) {
      platform::copyPrefix(call.output, asBytes(capabilities + '\0'));
      return 0;
    }
    const bool isSet = call.input[7] != 0;
    EXPECT_EQ(isSet, call.direction == standins::radio::Direction::set);
    const int id = call.input[8] | call.input[9] << 8;
    const auto payload = call.input.subspan(16, (call.input[10] | call.input[11] << 8) - 4);
    commands_.push_back(isSet ? sets(id, payload) : gets(id, payload));

    const auto& reply = replies[id];
    const std::uint16_t length = reply.length.value_or(reply.payload.size() + 4);
    if (!call.output.empty())
      platform::copyPrefix(call.output.subspan(10), encode(length, reply.status, reply.payload));
    return 0;
  }

  std::vector<std::string> commands_;
};

constexpr auto gets = VendorChip::gets;
constexpr auto sets = VendorChip::sets;

class VendorDriverTest : public testing::Test {
 protected:
  explicit VendorDriverTest(bool prefersUserClient = true)
      : radio{VirtualRadio::start({.prefersUserClient = prefersUserClient})} {}

  static constexpr WiFiAddress a{{0xA1, 0xA2, 0xA3, 0xA4, 0xA5, 0xA6}};
  static constexpr WiFiAddress b{{0xB1, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6}};
  static constexpr WiFiAddress c{{0xC1, 0xC2, 0xC3, 0xC4, 0xC5, 0xC6}};

  static auto isInvalid() { return failsWith(Morvane80211Status::invalidParameters); }

  platform::Simulation simulation;
  platform::LogCapture log;
  VirtualRadio& radio;
  VendorChip chip{radio};
  std::shared_ptr<MorvaneDevice> device = MorvaneDevice::make();
  VendorDriver driver{"en0", WiFiInterfaceRole::infrastructure, device};

  const NANServiceName name = NANServiceName::validate("AbC").value();  // Its service ID is ba7816bf8f01.
  const ByteString key = ByteString(32, 0x5E);
  const ByteString keyID = ByteString(16, 0x1D);
  const NANDatapath::SecurityConfiguration security{NANCipherSuite::skGCM256, *NANPMK::fromData(key),
                                                    NANPMK::ID::fromData(keyID)};
  const NANGenericServiceProtocol port{.port = 8080};
  const NANGenericServiceProtocol portAndVendorData{
      .port = 8080, .vendorAttribute = NANGenericServiceProtocol::VendorSpecific{OUI::deviceVendor, "77"_hex}};
};

/// The parameter says whether requests go through the user client or by ioctl.
class VendorBatch : public VendorDriverTest, public testing::WithParamInterface<bool> {
 protected:
  VendorBatch() : VendorDriverTest{GetParam()} {}

  ByteString send(ByteView payload, VendorDriver::Direction direction = VendorDriver::Direction::set) {
    return copyOf(driver.sendNANIovar(vendor::Command{0x0102}, payload, direction).bytes());
  }
};
INSTANTIATE_TEST_SUITE_P(EitherPath, VendorBatch, testing::Bool());

TEST_P(VendorBatch, IsPaddedAndAnsweredInPlace) {
  EXPECT_THAT(send({}, VendorDriver::Direction::get), IsEmpty());
  chip.replies[0x0102] = {"0a0b0c0d"_hex};
  EXPECT_EQ(send("ee"_hex), "0a0b0c0d"_hex);
  chip.replies[0x0102].length = 3;
  EXPECT_THAT(send("01020304"_hex), IsEmpty());
  EXPECT_THAT(chip.buffers, ElementsAre("6e616e00 0080 01 00  0201 0400 01000000"_hex,
                                        "6e616e00 0080 01 01  0201 0500 01000000  ee000000"_hex,
                                        "6e616e00 0080 01 01  0201 0800 01000000  01020304"_hex));
}

TEST_P(VendorBatch, ReportsFailuresWithoutShowingThePayload) {
  const auto sendKey = [&] { send(key); };
  chip.replies[0x0102] = {.status = 0xFFFF'FFE9, .length = 37};
  EXPECT_THAT(sendKey, failsWith(Morvane80211Status{-23}));
  chip.replies[0x0102].status = 0;
  EXPECT_THAT(sendKey, failsWith(ParsingError::lengthOutOfBounds));
  radio.refuse({.status = platform::errors::busy});
  EXPECT_THAT(sendKey, failsWith(Morvane80211Status{platform::errors::busy}));

  EXPECT_TRUE(log.contains("Error returned in command status: -23 [set] nan: 258 (32 bytes)"));
  EXPECT_TRUE(log.contains("Error while parsing returned command: 0"));
  EXPECT_TRUE(log.contains(" while sending [set] nan: 258 (32 bytes)"));
  EXPECT_FALSE(log.contains("5E5E"));
}

TEST_F(VendorDriverTest, SendsNothingThatDoesNotFitItsField) {
  EXPECT_THAT([&] { driver.transmitFollowUp(ByteString(65'535), 1, a, 2); }, isInvalid());
  EXPECT_THAT([&] { driver.transmitFollowUp(ByteString(65'513), 1, a, 2); }, isInvalid());
  EXPECT_THAT([&] { driver.subscribe({.instanceID = 1, .serviceName = name, .queryPeriod = 256}); }, isInvalid());
  EXPECT_THAT([&] { driver.transmitOutOfBandActionFrame({}, a, b, c, {}); }, isInvalid());
  EXPECT_THAT([&] { driver.setAvailability({{.availabilityEntries = std::vector<NANAvailabilityEntry>(256)}}); },
              isInvalid());
  const NANDiscoveryBeaconTransmissionSchedule slow{65'536U}, wide{100U, {{{}, {{}, ByteString(256)}}}};
  EXPECT_THAT([&] { driver.forceDiscoveryBeaconTransmission(slow); }, isInvalid());
  EXPECT_THAT([&] { driver.forceDiscoveryBeaconTransmission(wide); }, isInvalid());
  EXPECT_THAT(chip.buffers, IsEmpty());
}

TEST_F(VendorDriverTest, ReadsTheWordsOfItsCapabilities) {
  using enum WiFiDriverCapability;
  const struct {
    std::string text;
    WiFiDriverCapabilities expected;
    bool hasExtendedEvents = false;
  } examples[] = {
      {"  nan ap  dualband evt_ext nan ", {flag01, flag08}, true},
      {"evt_ext", {}, true},
      {"NAN nanny fennel", {flag02}},
      {"nan \xFF", {}},
      {std::string(1020, ' ') + "nanx", {flag01}},
  };
  for (const auto& example : examples) {
    SCOPED_TRACE(example.text);
    chip.capabilities = example.text;
    const VendorDriver fresh{"en0", WiFiInterfaceRole::infrastructure, device};
    EXPECT_TRUE(fresh.vendorCapabilities().isEmpty());
    EXPECT_EQ(fresh.capabilities(), example.expected);
    EXPECT_EQ(fresh.vendorCapabilities().rawValue, example.hasExtendedEvents);
  }
  EXPECT_EQ(chip.buffers.at(0), encode("636170"_hex, ByteString(1021)));

  radio.refuse({.times = 1});
  EXPECT_TRUE(driver.capabilities().isEmpty());
  EXPECT_TRUE(driver.capabilities().isEmpty());
}

TEST_F(VendorDriverTest, SharesInterfacesRequestsAndEventsWithTheOtherBackEnd) {
  const auto infrastructure = makeInfrastructureDriver<VendorDriver>(device);
  infrastructure->setCountryCode({'D', 'E'});
  EXPECT_EQ(infrastructure->countryCode(), (CountryCode{'D', 'E'}));

  const auto nan = infrastructure->createVirtualInterface(WiFiInterfaceRole::nanManagement);
  nan->cancelPublish(3);
  EXPECT_THAT(chip.takeCommands(), ElementsAre(sets(772, "03"_hex)));

  std::vector<DriverEvent> events;
  nan->startMonitoringEvents([&](const DriverEvent& event) { events.push_back(event); });
  radio.reset();
  simulation.settle();
  EXPECT_EQ(events.at(0), DriverEvent{WatchdogResetStatus::inProgress});
}

TEST_F(VendorDriverTest, AddsItsFlagsAtTheStartAndThenFails) {
  chip.replies[277] = {"00010000"_hex};
  chip.replies[280] = {"02000080 11223344"_hex};
  EXPECT_THAT([&] { driver.nanCapabilities(); }, failsWith(Morvane80211Status::notSupported));
  EXPECT_THAT(chip.takeCommands(),
              ElementsAre(sets(257, "01"_hex), gets(277, "00000000"_hex), sets(277, "7f01e500"_hex),
                          gets(280, "00000000 00000000"_hex), sets(280, "43040080 11223344"_hex),
                          sets(276, "01 00 1000  e807b0ff3f900100 0000000000000000"_hex), sets(261, "14000000"_hex)));

  chip.replies[280] = {"02000080"_hex};
  EXPECT_THAT([&] { driver.nanCapabilities(); }, failsWith(ParsingError::lengthOutOfBounds));
  EXPECT_EQ(chip.takeCommands().size(), 4);
}

TEST_F(VendorDriverTest, WritesAndReadsSettings) {
  using enum NANAwakeDWInterval;
  EXPECT_EQ(driver.isNANEnabled(), std::nullopt);
  EXPECT_EQ(driver.clusterID(), std::nullopt);
  EXPECT_EQ(driver.masterPreference(), std::nullopt);
  EXPECT_EQ(driver.dwAwakePeriod(), (NANAwakeDWPeriods{zero, zero}));
  EXPECT_TRUE(driver.hostElection());
  EXPECT_THAT(chip.takeCommands(), ElementsAre(gets(278, "00"_hex), gets(268, ByteString(6)), gets(514, ByteString(4)),
                                               gets(1026, ByteString(4)), gets(513, "00"_hex)));

  driver.setNANEnabled(true);
  driver.setClusterID(a);
  driver.setMasterPreference({.masterPreference = 0x80, .randomFactor = 0x2A});
  driver.setDWAwakePeriod({one, sixteen});
  driver.setHostElection(false);
  EXPECT_THAT(chip.takeCommands(), ElementsAre(sets(278, "01"_hex), sets(268, a.address), sets(514, "2a800000"_hex),
                                               sets(1026, "01100000"_hex), sets(513, "00"_hex)));

  chip.replies = {
      {278, {"01"_hex}}, {268, {b.data()}}, {514, {"2a800000"_hex}}, {1026, {"08200000"_hex}}, {513, {"00"_hex}}};
  EXPECT_EQ(driver.isNANEnabled(), true);
  EXPECT_EQ(driver.clusterID(), b);
  EXPECT_EQ(driver.masterPreference(), (NANAttribute::MasterIndication{0x80, 0x2A}));
  EXPECT_EQ(driver.dwAwakePeriod(), (NANAwakeDWPeriods{eight, zero}));
  EXPECT_FALSE(driver.hostElection());
  chip.replies[278] = {"02"_hex};
  EXPECT_EQ(driver.isNANEnabled(), false);
}

TEST_F(VendorDriverTest, Subscribes) {
  driver.subscribe({.instanceID = 7, .serviceName = name, .type = NANSubscribe::SubscribeType::passive});
  NANSubscribe::Configuration full{.instanceID = 7,
                                   .serviceName = name,
                                   .serviceSpecificInfo = portAndVendorData,
                                   .queryPeriod = 255,
                                   .bloomFilter = NANBloomFilter{"f0f1"_hex, NANBloomFilter::Index::two, true},
                                   .authenticationType = PairingAuthenticationType::credstore};
  full.matchingFilterTx.append("0102"_hex);
  full.matchingFilterTx.append({});
  full.matchingFilterRx.append("dd"_hex);
  driver.updateSubscribe(full);
  driver.cancelSubscribe(7);
  EXPECT_THAT(chip.takeCommands(), ElementsAre(sets(773, "1200 01 00 ba7816bf8f01 07 00 00000000 ffffffff"_hex),
                                               sets(773,
                                                    "3a00 ff 00 ba7816bf8f01 07 00 00100000 ffffffff"
                                                    "0201 0400 02010200   0101 0200 01dd0000   0301 0300 0bf0f100"
                                                    "0c03 0b00 506f9a02 dd0400024d5677 00"_hex),
                                               sets(775, "07"_hex)));
}

TEST_F(VendorDriverTest, Publishes) {
  NANPublish::Configuration plain{
      {.instanceID = 12, .serviceName = name, .type = NANPublish::PublishType::unsolicitedAndSolicited}};
  plain.setServiceSpecificInfo(port);
  driver.publish(plain);
  EXPECT_THAT(
      chip.takeCommands(),
      ElementsAre(sets(770, encode("3e00 01 00 ba7816bf8f01 0c 00 00300000 ffffffff"
                                   "0c03 0900 506f9a02 000200901f 000000   0403 0200 04020000   0d03 0100"_hex,
                                   plain.serviceUpdateIndicator(), "000000   0e03 0600 0000000000000000"_hex))));

  NANPublish::Configuration full{{
      .instanceID = 12,
      .serviceName = name,
      .eventCondition = NANPublish::EventCondition::solicitedTx,
      .furtherServiceDiscoveryFunction = NANPublish::FurtherServiceDiscoveryFunction::gas,
      .responderAddress = a,
      .announcementPeriod = 9,
      .datapathConfiguration = {.serviceSpecificInfo = port, .securityConfiguration = {security, {}}},
  }};
  full.setServiceSpecificInfo(port);
  full.matchingFilterRx.append("dd"_hex);
  driver.updatePublish(full);
  EXPECT_THAT(chip.takeCommands(),
              ElementsAre(sets(770, encode("8600 09 00 ba7816bf8f01 0c 00 00a00000 ffffffff   0101 0200 01dd0000"
                                           "0403 0200 47020000   0801 0100 02000000   0901 2000"_hex,
                                           key, "0a01 1000"_hex, keyID, "0d03 0100"_hex, full.serviceUpdateIndicator(),
                                           "000000   0e03 0600 a1a2a3a4a5a6 0000"
                                           "1003 0c00 01 0900 506f9a02 000200901f"_hex))));
}

TEST_F(VendorDriverTest, SendsFollowUpsAndOutOfBandFrames) {
  driver.transmitFollowUp("010203"_hex, 4, a, 5);
  driver.transmitFollowUp({}, 4, a, 5);
  EXPECT_THAT(chip.takeCommands(), ElementsAre(sets(779, "04 05 a1a2a3a4a5a6 0000 00 00 0800  0c03 0300 01020300"_hex),
                                               sets(779, "04 05 a1a2a3a4a5a6 0000 00 00 0400  0c03 0000"_hex)));

  using enum NANBitmap::BandFlag;
  const struct {
    NANBitmap::Band band;
    bool isProtected;
    ByteString slots, flags, category;
  } examples[] = {
      {{band2_4GHz, band5GHz}, true, "00ff000000ff0000"_hex, "01 01"_hex, "09"_hex},
      {{band2_4GHz, band60GHz}, true, "ff000000ff000000"_hex, "01 00"_hex, "09"_hex},
      {{}, false, "ffffffffffffffff"_hex, "00 00"_hex, "04"_hex},
  };
  for (const auto& one : examples) {
    driver.transmitOutOfBandActionFrame(NANActionFrame::vendorSpecific(one.isProtected, portAndVendorData), a, b, c,
                                        one.band);
    EXPECT_THAT(chip.takeCommands(),
                ElementsAre(sets(2051, encode(one.slots, a, b, c, one.flags, "b80b 0000000000000000 0e00"_hex,
                                              one.category, "09 506f9a 18dd  dd0400024d5677"_hex))));
  }
}

TEST_F(VendorDriverTest, RequestsConfirmsAndEndsADatapath) {
  NANDatapath::Configuration request{5, a, 7, name, 12, b};
  const auto record = "b1b2b3b4b5b6 000000000000 a1a2a3a4a5a6 0000000000000000 0000ffff   0d01 0100 05000000"_hex;
  driver.requestDatapath(request);
  request.serviceSpecificInfo = port;
  request.securityConfiguration = security;
  driver.requestDatapath(request);
  driver.confirmDatapath({5, a, NANDatapath::Status::continued});
  driver.confirmDatapath({5, a, NANDatapath::Status::rejected});
  driver.terminateDatapath(5, a);
  EXPECT_THAT(
      chip.takeCommands(),
      ElementsAre(gets(1284, encode("00 0c 0000"_hex, record)),
                  gets(1284, encode("00 0c 0900"_hex, record,
                                    "0103 0900 506f9a02 000200901f 000000  1003 0c00 01 0900 506f9a02 000200901f"
                                    "0801 0100 02000000   0701 0600 ba7816bf8f01 0000   0901 2000"_hex,
                                    key, "0a01 1000"_hex, keyID)),
                  sets(1294, "05 01 0000"_hex), sets(1294, "05 00 0000"_hex), sets(1286, "05 00 a1a2a3a4a5a6"_hex)));
}

TEST_F(VendorDriverTest, RespondsToADatapath) {
  NANDatapath::ResponseConfiguration response{.instanceID = 5,
                                              .initiatorManagementAddress = c,
                                              .initiatorDataAddress = a,
                                              .responderDataAddress = b,
                                              .serviceName = name,
                                              .status = NANDatapath::Status::rejected};
  driver.respondToDatapath(response);
  response.status = NANDatapath::Status::continued;
  response.securityConfiguration = {NANCipherSuite::pk2WDHGCM256, security.key};
  driver.respondToDatapath(response);
  const auto middle = "00 05 0000000000000000 a1a2a3a4a5a6 b1b2b3b4b5b6"_hex;
  const auto end = "0000ffff   0e01 0600 a1a2a3a4a5a6 0000"_hex;
  EXPECT_THAT(chip.takeCommands(),
              ElementsAre(gets(1285, encode("00 00"_hex, middle, "0000"_hex, end)),
                          gets(1285, encode("00 01"_hex, middle, "1800"_hex, end,
                                            "0801 0100 04000000   0701 0600 ba7816bf8f01 0000   0901 2000"_hex, key))));
}

TEST_F(VendorDriverTest, WritesOneAvailabilityRecordForEachChannel) {
  using Entry = NANAvailabilityEntry;
  using Entries = Entry::BandChannelEntries;
  using enum Entry::ControlFlag;
  const NANBitmap::Time time{{0x00D9}, "f00f"_hex};  // Its period is 3 and its start offset 3.
  NANAttribute::Availability changed{
      .availabilityEntries = {
          {{committed}, time, *Entries::withChannels({{81, 0x20, 1}, {128, 2, 4}})},
          {{BitSet{committed, potential}}, {}, *Entries::withBands({NANBitmap::allBands})},
          {{conditional}, {}, *Entries::withChannelsWithAuxillary({{{130, 0x0301, 8}}})},
          {{committed}, time, *Entries::withBands({})},
      }};
  changed.control.rawValue = 0x0012;
  NANAttribute::Availability empty;
  empty.control.rawValue = 0x0021;

  driver.setAvailability({changed, empty});
  EXPECT_THAT(chip.takeCommands(), ElementsAre(sets(274,
                                                    "6400 0900 02 000000000000000000 04 00"
                                                    "1500 0300 01000000 000000000000 03 02 0102 0000 f00f"
                                                    "1500 0300 04000000 000000000000 03 02 0102 0000 f00f"
                                                    "0000 0000 3f000000 000000000000 00 00 0201 0000"
                                                    "0000 0000 82000208 000000000000 00 00 0004 0000"_hex),
                                               sets(274, "1000 0820 01 000000000000000000 00 00"_hex)));
}

TEST_F(VendorDriverTest, ForcesDiscoveryBeaconsAndReleasesThem) {
  const auto readFlags = gets(277, "00000000"_hex);
  chip.replies[277] = {"01000000"_hex};
  driver.forceDiscoveryBeaconTransmission(
      NANDiscoveryBeaconTransmissionSchedule{300U, {{NANMapID::map1, {{}, "f0"_hex}}, {NANMapID::map0, {}}}});
  EXPECT_THAT(chip.takeCommands(), ElementsAre(readFlags, sets(277, "01001000"_hex), sets(270, "2c01"_hex),
                                               sets(284, "0f01 0500 01010000 f0000000   0f01 0400 00000000"_hex)));
  chip.replies[277] = {"01003000"_hex};
  driver.forceDiscoveryBeaconTransmission(std::nullopt);
  EXPECT_THAT(chip.takeCommands(), ElementsAre(readFlags, sets(277, "01002000"_hex), sets(270, "6400"_hex)));
}

}  // namespace
}  // namespace peerlink
