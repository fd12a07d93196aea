#include "PeerFabric/NANAttribute/Attribute.h"

#include <set>

#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink::NANAttribute {

void PrintTo(const Attribute& attribute, std::ostream* out) { *out << attribute.description(); }

namespace {

using testing::ElementsAre;

constexpr WiFiAddress alice{{0xA1, 0xA2, 0xA3, 0xA4, 0xA5, 0xA6}};
constexpr WiFiAddress bob{{0xB1, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6}};
constexpr NANServiceName::Hash chat{{0xC1, 0xC2, 0xC3, 0xC4, 0xC5, 0xC6}};
const NANServiceInfo info{NANServiceInfo::ServiceProtocolType::generic, {0x99}};  // 506f9a02 99
const NANScheduleEntry slots{NANMapID::map1, {{0x0018}, {0xF0}}};                 // 11 1800 01 f0
constexpr NonNANOperatingChannelInformation channel36{115, 36, 42};               // 73242a
constexpr NonNANBeaconInformation beacons{16, 100};                               // 1000 6400

template <class Control>
Control control(typename Control::Raw raw) {
  return decodeValue<Control>(encode(raw));
}

ByteString framed(std::uint8_t identifier, ByteView body) {
  return encode(identifier, static_cast<std::uint16_t>(body.size()), body);
}

Attribute decode(std::uint8_t identifier, ByteView body) { return decodeValue<Attribute>(framed(identifier, body)); }

List decodeList(const ByteString& bytes) {
  BinaryDecoder in{bytes};
  return readList(in);
}

struct Example {
  std::uint8_t identifier;
  ByteString body;
  Attribute expected;
};

/// Bodies that need their last byte.
std::vector<Example> closedExamples() {
  using Descriptor = ServiceDescriptor;
  using Window = UnalignedSchedule::UnalignedWindowControl;
  using Entry = NANAvailabilityEntry;
  using enum NANIntervalDuration;
  using enum NANReasonCode;
  constexpr auto station = WLANInfrastructure::DeviceRole::station;
  return {
      {0x00, "80 12"_hex, MasterIndication{128, 18}},
      {0x01, "80 07 a1a2a3a4a5a6 02 10270000"_hex, Cluster{{128, 7, alice}, 2, 10000}},
      {0x02, "c1c2c3c4c5c6 c1c2c3c4c5c6"_hex, ServiceIDList{{chat, chat}}},
      {0x03, "c1c2c3c4c5c6 07 09 01"_hex, Descriptor{chat, 7, 9, control<Descriptor::Control>(0x01)}},
      {0x03, "c1c2c3c4c5c6 07 09 5c  3412  05 03616263 00  07 02 a1a2a3a4a5a6  05 506f9a0299"_hex,
       Descriptor{chat,
                  7,
                  9,
                  control<Descriptor::Control>(0x5C),
                  0x1234,
                  {{"616263"_hex, {}}},
                  Descriptor::ServiceFilterControl{{alice}, true},
                  info}},
      {0x03, "c1c2c3c4c5c6 07 09 0c  00  03 fd 0102"_hex,
       Descriptor{chat,
                  7,
                  9,
                  control<Descriptor::Control>(0x0C),
                  {},
                  std::vector<ByteString>{},
                  NANBloomFilter{"0102"_hex, NANBloomFilter::Index::three, false}}},
      {0x04, "2880"_hex, ConnectionCapability{BitSet<ConnectionCapability::Network>{0x8028}}},
      {0x05, "a1a2a3a4a5a6 b1b2b3b4b5b6 85 01020304 01"_hex,
       WLANInfrastructure{alice, bob, {NANMapID{5}, sixteen, false, "01020304"_hex}, station}},
      {0x06, "02 a1a2a3a4a5a6 51 0102"_hex,
       P2POperation{P2POperation::DeviceRole::groupOwner, alice, {NANMapID{1}, thirtyTwo, true, "0102"_hex}}},
      {0x07, "a1a2a3a4a5a6 b1b2b3b4b5b6 20 81"_hex, IBSS{alice, bob, {NANMapID{0}, sixtyFour, false, {0x81}}}},
      {0x09, "30 05"_hex, FurtherServiceDiscovery{{NANMapID{0}, oneTwentyEight, false, {0x05}}}},
      {0x0A, "23  01 51 06 0102  03 73 24 0f"_hex,
       FurtherAvailabilityMap{NANMapID{3}, {{thirtyTwo, 81, 6, "0102"_hex}, {oneTwentyEight, 115, 36, {0x0F}}}}},
      {0x0B, "4445"_hex, CountryCode{{'D', 'E'}}},
      {0x0D, "a1a2a3a4a5a6 feffffffffffffff 80 07 b1b2b3b4b5b6"_hex, ClusterDiscovery{alice, -2, {128, 7, bob}}},
      {0x0E, "07 0003 0100 0200 2a"_hex,
       ServiceDescriptorExtension{7, ServiceDescriptorExtension::Control{0x0300}, {{1, 2}}, 42}},
      {0x0F, "0a 1200 04 01 21 0010 08"_hex,
       DeviceCapability{{NANMapID{5}},
                        0x12,
                        NANBitmap::BandFlag::band2_4GHz,
                        DeviceCapability::OperationMode::vhtMode,
                        DeviceCapability::AnntenaCount::of(1, 2),
                        4096,
                        DeviceCapability::Capabilities::datapathExtensionSupported}},
      {0x10, "01 35 0a a1a2a3a4a5a6 02 10 b1b2b3b4b5b6"_hex,
       Datapath{1, {0x35}, datapathRejected, alice, 2, Datapath::Control::responderInterfaceAddressPresent, {}, bob}},
      {0x12, "05 3102  0400 0100 10 04"_hex,
       Availability{5,
                    control<Availability::Control>(0x0231),
                    {{{Entry::Control::committed},
                      {},
                      *Entry::BandChannelEntries::withBands({NANBitmap::BandFlag::band2_4GHz})}}}},
      {0x13, "000000000000 00  00 1800 01 00"_hex, DataCluster::defaultValue()},
      {0x13, "a1a2a3a4a5a6 01  11 1800 01 f0"_hex, DataCluster{alice, DataCluster::Control::selected, {slots}}},
      {0x14, "01 12 09 13  07 0200  11 1800 01 f0"_hex,
       DeviceLink{1, {0x12}, qosUnacceptable, control<DeviceLink::Control>(0x13), 7, 2048, {slots}}},
      {0x15, "02 3412"_hex, DeviceLinkQoS{2, 0x1234}},
      {0x17, "f2 01 02000000 03000000 04000000 05 00"_hex, UnalignedSchedule{0xF2, 1, 2, 3, 4, 5}},
      {0x17, "00 01 02000000 03000000 04000000 05 00  00 10"_hex,
       UnalignedSchedule{0, 1, 2, 3, 4, 5, {}, Window{}, NANBitmap::Band{NANBitmap::BandFlag::band5GHz}}},
      {0x17, "00 01 02000000 03000000 04000000 05 00  01 80 0200 04"_hex,
       UnalignedSchedule{0, 1, 2, 3, 4, 5, {}, control<Window>(1), NANBitmap::Channel{128, 2, 4}}},
      {0x17, "00 01 02000000 03000000 04000000 05 00  02 82 0200 04 2000"_hex,
       UnalignedSchedule{0, 1, 2, 3, 4, 5, {}, control<Window>(2), NANBitmap::ChannelWithAuxillary{{130, 2, 4}, 32}}},
      {0x1A, "08 3412"_hex,
       RangingInformation{RangingInformation::LocationInformation::lastMovementIndicationPresent, 0x1234}},
      {0x1B, "01 12 05 06  5ac31f  11 1800 01 f0"_hex,
       RangingSetup{1, {0x12}, noMovement, BitSet<RangingSetup::Control>{0x06}, {{0x1FC35A}}, {slots}}},
      {0x1C, "01  10270000 a1a2a3a4a5a6 010203 04"_hex, FineTimingMeasurementRangeReport{{{10000, alice, 1, 2, 3, 4}}}},
      {0x1E, "a1a2a3a4a5a6 b1b2b3b4b5b6 01 73242a 1000 6400"_hex,
       ExtendedWLANInfrastructure{alice, bob, station, channel36, beacons}},
      {0x1F, "04 a1a2a3a4a5a6 73242a 1000 6400"_hex,
       ExtendedP2POperation{P2POperation::DeviceRole::client, alice, channel36, beacons}},
      {0x20, "a1a2a3a4a5a6 b1b2b3b4b5b6 73242a 1000 6400"_hex, ExtendedIBSS{alice, bob, channel36, beacons}},
      {0x22, "01  01 05  02 06"_hex,
       CipherSuiteInformation{{0x01}, {{NANCipherSuite::skCCM128, 5}, {NANCipherSuite::skGCM256, 6}}}},
      {0x23, "0000 01 05  0200 01 06 aabb"_hex,
       SecurityContextInformation{{{.publishID = 5}, {.publishID = 6, .identifier = "aabb"_hex}}}},
      {0x25, "0100000000000000 0200000000000000 3412 01  11 1800 01 f0"_hex,
       MulticastScheduleChange{1, 2, BitSet<MulticastScheduleChange::Control>{0x1234}, unspecified, {slots}}},
      {0x27, "11 1800 01 f0  11 1800 01 f0"_hex, PublicAvailability{{slots, slots}}},
      {0x28, "c1c2c3c4c5c6"_hex, SubscribeServiceIDs{{chat}}},
      {0x29, "01 12 00 a1a2a3a4a5a6 02 08 07  00 0900 0102030405060708ee  07 0100 ee  01 0500 506f9a0299"_hex,
       DatapathExtension{{1, {0x12}, reserved, alice, 2, Datapath::Control::publishIDPresent, 7, {}, info},
                         InterfaceIdentifier{{1, 2, 3, 4, 5, 6, 7, 8}}}},
      {0x29, "01 00 00 a1a2a3a4a5a6 02 20  00 0800 0102030405060708  00 0400 01020304"_hex,
       DatapathExtension{{1, {}, reserved, alice, 2, Datapath::Control::serviceInfoPresent}}},
      {0xDD, "024d56 04 03 01000080"_hex,
       CustomDeviceInformation{CustomDeviceInformation::Version::version1_0,
                               CustomDeviceInformation::PlatformType::loungeware,
                               BitSet<CustomDeviceInformation::Flags>{0x80000001}}},
      {0xDD, "506f9a"_hex, VendorSpecific{OUI::wifiAlliance}},
  };
}

/// Bodies that end in free bytes, in something optional or in bytes that nothing announces.
std::vector<Example> openExamples() {
  using Extension = ServiceDescriptorExtension;
  return {
      {0x00, "80 12 eeeeee"_hex, MasterIndication{128, 18}},
      {0x03, "c1c2c3c4c5c6 07 09 00  05 506f9a0299"_hex, ServiceDescriptor{chat, 7, 9}},
      {0x08, "a1a2a3a4a5a6 20 81 6d6e"_hex,
       Mesh{alice, {{}, NANIntervalDuration::sixtyFour, false, {0x81}}, {'m', 'n'}}},
      {0x0C, "a1a2a3a4a5a6 0102"_hex, Ranging{alice, {1, 2}}},
      {0x0E, "07 0000  0500 506f9a0299 ee"_hex, Extension{.instanceID = 7, .serviceInfo = info}},
      {0x0E, "07 0000  0500 506f9a02"_hex, Extension{7}},
      {0x0E, "07 0000  0000"_hex, Extension{7}},
      {0x0E, "07 0000  05"_hex, Extension{7}},
      {0x10, "01 00 00 a1a2a3a4a5a6 02 38  07 b1b2b3b4b5b6 506f9a0299"_hex,
       Datapath{1, {}, {}, alice, 2, BitSet<Datapath::Control>{0x38}, 7, bob, info}},
      {0x10, "01 00 00 a1a2a3a4a5a6 02 00  506f9a0299"_hex, Datapath{1, {}, {}, alice, 2}},
      {0x11, ""_hex, Unparsed{AttributeType::nmsg}},
      {0x14, "01 00 00 00  11 1800 01 f0"_hex, DeviceLink{1}},
      {0x16, "01"_hex, Unparsed{AttributeType::multicastSchedule, {1}}},
      {0x17, "00 01 02000000 03000000 04000000 05 00  03"_hex,
       UnalignedSchedule{0, 1, 2, 3, 4, 5, {}, control<UnalignedSchedule::UnalignedWindowControl>(3)}},
      {0x18, "01"_hex, Unparsed{AttributeType::pagingUnicast, {1}}},
      {0x19, "01"_hex, Unparsed{AttributeType::pagingMulticast, {1}}},
      {0x1A, "04 3412"_hex, RangingInformation{RangingInformation::LocationInformation::civicLocation}},
      {0x1B, "01 00 00 00  11 1800 01 f0"_hex, RangingSetup{1}},
      {0x1C, "00  10270000 a1a2a3a4a5a6 010203 04"_hex, FineTimingMeasurementRangeReport{}},
      {0x1D, "03 dd00"_hex, ElementContainer{NANMapIDs::allMaps, {0xDD, 0x00}}},
      {0x21, "a1a2a3a4a5a6 73242a 1000 6400 6d"_hex, ExtendedMesh{alice, channel36, beacons, {'m'}}},
      {0x24, "05 0102"_hex, SharedKeyDescriptor{5, {1, 2}}},
      {0x26, "01"_hex, Unparsed{AttributeType::multicastScheduleOwnerChange, {1}}},
      {0xDD, "123456 0102"_hex, VendorSpecific{{{0x12, 0x34, 0x56}}, {1, 2}}},
  };
}

TEST(NANAttribute, ReadsEveryKindFromBytesWrittenByHand) {
  std::set<AttributeType> seen;
  for (const auto& examples : {closedExamples(), openExamples()}) {
    for (const auto& [identifier, body, expected] : examples) {
      const auto attribute = decode(identifier, body);
      EXPECT_EQ(attribute, expected);
      EXPECT_EQ(rawValue(attribute.attributeType()), identifier);
      seen.insert(attribute.attributeType());
    }
  }
  EXPECT_EQ(seen.size(), allCases<AttributeType>().size());
}

TEST(NANAttribute, ABodyCutShortFailsItsListWithoutReachingIntoTheNextAttribute) {
  for (auto example : closedExamples()) {
    example.body.pop_back();
    const auto bytes = encode(framed(example.identifier, example.body), "00 0200 8012"_hex);
    EXPECT_THAT([&] { decodeList(bytes); }, failsWith(ParsingError::lengthOutOfBounds)) << hexString(bytes);
  }
}

TEST(NANAttribute, OtherDamageFailsTheListToo) {
  for (const auto& bytes : {
           "00 0200 8012  00"_hex,
           "2a 0300 8012"_hex,
           framed(0x03, "c1c2c3c4c5c6 07 09 04  03 050102 eeeeee"_hex),     // a filter element longer than its block
           framed(0x03, "c1c2c3c4c5c6 07 09 08  00 ee"_hex),                // a response filter without its control
           framed(0x03, "c1c2c3c4c5c6 07 09 08  03 00 a1a2 a3a4a5a6"_hex),  // part of an address
           framed(0x03, "c1c2c3c4c5c6 07 09 10  00"_hex),                   // announced service info that is empty
           framed(0x10, "01 00 00 a1a2a3a4a5a6 02 20"_hex),
           framed(0x29, "01 00 00 a1a2a3a4a5a6 02 00  01 0000"_hex),
       }) {
    EXPECT_THAT([&] { decodeList(bytes); }, failsWith(ParsingError::lengthOutOfBounds)) << hexString(bytes);
  }
}

TEST(NANAttribute, AnUnknownIdentifierOrCodeCostsOnlyItsAttribute) {
  for (const auto& unknown : {
           framed(0x2A, "0102"_hex), framed(0xDE, ""_hex), framed(0x0A, "00 04 51 06 00"_hex),  // interval duration
           framed(0x10, "01 00 0e a1a2a3a4a5a6 02 00"_hex),                                     // reason
           framed(0x12, "05 0000  0300 0100 00  0300 0500 00"_hex),                             // availability type
           framed(0x1E, "a1a2a3a4a5a6 b1b2b3b4b5b6 02 73242a 1000 6400"_hex),                   // role
           framed(0x22, "00  01 05  05 06"_hex),                                                // cipher suite
           framed(0x23, "0000 02 05"_hex),                                                      // identifier type
           framed(0xDD, "024d56 04 05 00000000"_hex),                                           // platform
       }) {
    EXPECT_THAT([&] { decodeValue<Attribute>(unknown); }, failsWith(ParsingError::incorrectType)) << hexString(unknown);
    EXPECT_THAT(decodeList(encode(unknown, "00 0200 8012"_hex)), ElementsAre(MasterIndication{128, 18}));
  }
}

TEST(NANAttribute, FindsAttributesByKindAndByIdentifier) {
  List attributes{DatapathExtension{}, SubscribeServiceIDs{},  CustomDeviceInformation{},
                  VendorSpecific{},    MasterIndication{1, 0}, MasterIndication{2, 0}};
  EXPECT_EQ(first<Datapath>(attributes), nullptr);
  EXPECT_EQ(first(attributes, AttributeType::serviceIDList), nullptr);
  EXPECT_EQ(first(attributes, AttributeType::vendorSpecific), &attributes[2]);

  first<MasterIndication>(attributes)->randomFactor = 9;
  EXPECT_THAT(filter(attributes, AttributeType::masterIndication),
              ElementsAre(MasterIndication{1, 9}, MasterIndication{2, 0}));
}

TEST(NANAttribute, WritesTheBodiesThatTheDriverTakes) {
  EXPECT_EQ(encode(ExtendedWLANInfrastructure{alice, bob, WLANInfrastructure::DeviceRole::station, channel36, beacons}),
            "a1a2a3a4a5a6 b1b2b3b4b5b6 01 73242a 1000 6400"_hex);
  EXPECT_EQ(encode(CountryCode{{'D', 'E'}}), "4445"_hex);
}

TEST(NANAttribute, UnpacksTheFieldsOfItsControlWords) {
  EXPECT_EQ(control<ServiceDescriptor::Control>(0x5E).controlType(), ServiceDescriptor::ControlType::followUp);
  EXPECT_EQ(control<Availability::Control>(0x0231).mapID(), NANMapID::map1);
  EXPECT_EQ(control<DeviceLink::Control>(0x7F).setupReason(), DeviceLink::SetupReason::furtherServiceDiscoveryWithGAS);
  EXPECT_EQ(control<DeviceLink::Control>(0x80).setupReason(), std::nullopt);
  EXPECT_EQ(control<UnalignedSchedule::UnalignedWindowOverwrite>(0x0A).mapID(), NANMapID{5});
  EXPECT_EQ(control<UnalignedSchedule::UnalignedWindowOverwrite>(0x0B).mapID(), std::nullopt);
  EXPECT_EQ(control<UnalignedSchedule::UnalignedWindowControl>(0xDD).receiveSpatialStreams(), 11);
  EXPECT_EQ(NANMapIDs::fromRaw(0xEA).rawValue(), 0x0A);
  EXPECT_EQ(CustomDeviceInformation::Version{0xFE}.description(), "Version[63.2]");

  const RangingSetup::FineTimingMeasurementParameters parameters{0xFFC35A};
  EXPECT_EQ(parameters.maximumBurstDuration(), 10);
  EXPECT_EQ(parameters.minimumDeltaFineTimingMeasurement(), 53);
  EXPECT_EQ(parameters.maximumFineTimingMeasurementsPerBurst(), 16);
  EXPECT_EQ(parameters.fineTimingMeasurementFormatAndBandwidth(), 63);
}

}  // namespace
}  // namespace peerlink::NANAttribute
