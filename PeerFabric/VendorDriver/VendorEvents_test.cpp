/*
 * Checks the vendor event parser through VendorDriver::parseVendorEvent, with events assembled
 * byte by byte. The fixture's helpers wrap a record in header, optional metadata and XTLV, and its
 * constants supply nested elements and frames. Three tables then cover the possible outcomes: one
 * expected event, a quiet drop, or a logged parsing error with no event.
 */
#include <gmock/gmock.h>

#include "PeerFabric/VendorDriver/VendorDriver.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "testing/Hex.h"
#include "testing/RecordBytes.h"

namespace peerlink {
namespace {

class VendorEvents : public testing::Test {
 protected:
  using Reason = hopkit::WiFiAwareTerminationReason;

  // The three addresses differ in each byte, so a reader that swaps two address fields fails the
  // comparison.
  static constexpr WiFiAddress a{{0xA1, 0xA2, 0xA3, 0xA4, 0xA5, 0xA6}};
  static constexpr WiFiAddress b{{0xB1, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6}};
  static constexpr WiFiAddress c{{0xC1, 0xC2, 0xC3, 0xC4, 0xC5, 0xC6}};

  // Lays out a 48-byte header, the metadata, then the XTLV's type, length and value. Bytes 7 and
  // 15 are the lowest bytes of the big-endian event type and reason, which is enough for values
  // below 256.
  static ByteString event(std::uint8_t reason, std::uint16_t type, const ByteString& value, ByteView metadata = {},
                          std::uint8_t eventType = 158) {
    return encode(platform::recordBytes(48, {{7, {eventType}}, {15, {reason}}}), metadata, type,
                  static_cast<std::uint16_t>(value.size()), value);
  }

  /// `tail` gets its length in front of it.
  static ByteString withTail(const ByteString& record, const ByteString& tail) {
    return encode(record, static_cast<std::uint16_t>(tail.size()), tail);
  }

  // The record names datapath 5 and publish ID 12, then a as the initiator's data address, b as
  // the responder's and c as the peer's management address. The nested elements form the tail.
  static ByteString datapathEvent(std::uint8_t reason, std::uint8_t status, const ByteString& elements = {},
                                  std::uint8_t type = 0) {
    return event(reason, 1282, withTail(encode(type, "05 0c 00"_hex, a, b, c, status, ByteString(11)), elements));
  }

  static ByteString transmitStatus(const ByteString& statusAndReason, std::uint8_t type, const ByteString& elements) {
    return event(31, 308, withTail(encode(statusAndReason, "0000"_hex, type, "00"_hex), elements));
  }

  platform::Simulation simulation;
  platform::LogCapture log;

  // Both say channel 149, -60 dBm and rate 12.
  const ByteString metadataV1 = "0001 0095 ffffffc4 11111111 0000000c"_hex;
  const ByteString metadataV2 = "0002 0018 0095 0000 ffffffc4 11111111 0000000c 01020304"_hex;
  const ByteString attributeBytes = "80 0100 ee  00 0200 8012"_hex;  // The first is of an unknown kind.
  // The bytes 80 and 12 are 128 and 18. The attribute of unknown kind ahead of them must be
  // skipped without losing this one.
  const NANAttribute::List attributes{NANAttribute::MasterIndication{128, 18}};
  const ByteString beacon =
      "8000 0000 ffffffffffff 021122334455 506f9a01abcd 1000  0102030405060708 6400 2004  dd04506f9a13"_hex;
  // The timestamp's low word, 1, comes before its high word, 2. The length 2a is 42, the size of
  // the beacon.
  const ByteString beaconValue = encode("01000000 02000000 2a00 0000"_hex, beacon);
  const ByteString actionFrame = "09 09 506f9a 18dd  dd0400024d5677"_hex;
  const ByteString ofDatapath = "0405 0800 0500a1a2a3a4a5a6"_hex;
  // Two elements, each padded to four bytes: instance IDs 4 and 7 with 2 bytes of padding, then
  // address b with 2 more.
  const ByteString ofFollowUp = "0b03 0200 0407 0000   1303 0600 b1b2b3b4b5b6 0000"_hex;
};

TEST_F(VendorEvents, BecomeTheDaemonsEvents) {
  using enum NANTransferCompleteStatus;
  using enum NANDatapath::DatapathType;
  using Assist = NANDataHostAssistRequest;
  using OutOfBand = NANOOBActionFrameTrasmitStatus;
  const auto result = withTail("0c 07 a1a2a3a4a5a6 9c 02"_hex, attributeBytes);
  const auto addressFirst = withTail("a1a2a3a4a5a6 0c 07 9c 02"_hex, attributeBytes);
  const auto frame = "0100 0500 0102030405 000000   0603 0c00 0409506f9a 1805 0002008012"_hex;

  // The first row has two bytes behind the declared tail, which must be ignored, and no metadata,
  // hence an RSSI of 0. The follow-up row expects -100 from its record, not -60 from the metadata.
  // An empty datapath element, 0405 0000, must count as absent so that the follow-up is found.
  const std::pair<ByteString, DriverEvent> examples[] = {
      {event(5, 778, encode(result, "ffff"_hex), {}, 100), NANDiscoveryResultEvent{7, 12, a, {0}, attributes}},
      {event(5, 778, result, metadataV2, 159), NANDiscoveryResultEvent{7, 12, a, {-60}, attributes}},
      {event(6, 776, addressFirst, metadataV1), NANPublishRepliedEvent{12, 7, a, {-60}, attributes}},
      {event(8, 777, addressFirst, metadataV1), NANFollowUpReceivedEvent{12, 7, a, {-100}, attributes}},
      {event(7, 775, "0c 01 00 0000000000"_hex), NANPublishTerminatedEvent{12, Reason::timedOut}},
      {event(7, 775, "07 02 01 0000000000"_hex), NANSubscribeTerminatedEvent{7, Reason::userRequested}},
      {event(7, 775, "07 04 01 0000000000"_hex), NANSubscribeTerminatedEvent{7, Reason::chipFailure}},
      {event(10, 261, platform::recordBytes(64, {{8, c.data()}})), NANClusterChangeEvent{c}},
      {event(24, 1025, beaconValue, metadataV2),
       NANBeaconEvent{decodeValue<NANBeacon>(beacon), {{-60}, ChannelInformation{149}, 12, {0x2'0000'0001}}}},
      {datapathEvent(20, 0, frame), NANDataRequestReceivedEvent{5, 12, c, a, attributes}},
      {datapathEvent(25, 0), NANDataResponseReceivedEvent{5, 12, a, b, c, {}}},
      {datapathEvent(26, 2, frame), NANDataConfirmReceivedEvent{5, NANDatapath::Status::rejected, a, c, attributes}},
      {datapathEvent(26, 7), NANDataConfirmReceivedEvent{5, NANDatapath::Status::continued, a, c, {}}},
      {datapathEvent(21, 0, {}, 1), NANDataEstablishedEvent{5, a, multicast, b}},
      {datapathEvent(23, 0), NANDataTerminationEvent{5, a, unicast, Reason::userRequested}},
      {datapathEvent(41, 6), NANDataTerminationEvent{5, a, unicast, Reason::timedOut}},
      {transmitStatus("00 03"_hex, 5, encode(ofFollowUp, ofDatapath)),
       NANDataManagementFrameTransferCompleteEvent{5, a, NANActionFrameSubtype::datapathResponse, dropped}},
      {transmitStatus("02 01"_hex, 17, ofDatapath),
       NANDataManagementFrameTransferCompleteEvent{5, a, NANActionFrameSubtype::vendorSpecificActionFrame, success}},
      {transmitStatus("00 04"_hex, 0, encode("0405 0000"_hex, ofFollowUp)),
       NANFollowUpTransferCompleteEvent{4, 7, b, retriesExceeded}},
      {transmitStatus("01 09"_hex, 0, ofFollowUp), NANFollowUpTransferCompleteEvent{4, 7, b, success}},
      {event(44, 1538, encode(c, a, "05 0d 08 0c 0000"_hex)),
       Assist{5, 12, c, a, NANActionFrameSubtype::rangingRequest, Assist::Reason::pmkMissing}},
      {event(44, 1538, encode(c, a, "05 11 00 0c 0000"_hex)), Assist{5, 12, c, a, std::nullopt}},
      {event(47, 2051, "02 03 3412"_hex),
       OutOfBand{0x1234, OutOfBand::Result::noAcknowledgement, OutOfBand::Reason::disabled}},
      {event(48, 2051, withTail(encode(a, b, c), actionFrame), metadataV1),
       NANOOBActionFrameReceivedEvent{a, b, decodeValue<NANActionFrame>(actionFrame)}},
  };
  for (const auto& [bytes, expected] : examples) {
    EXPECT_THAT(VendorDriver::parseVendorEvent(bytes), testing::ElementsAre(expected)) << expected.description();
  }
  // One row is a datapath request. The logged dump starts with the header, where 9E is event type
  // 158 in byte 7.
  EXPECT_EQ(log.count("Got DP Indication: 000000000000009E"), 1);
}

TEST_F(VendorEvents, OfNoInterestAreDroppedQuietly) {
  // In order: an event type that is not handled, a reason without a case, a datapath status other
  // than the timeout, a follow-up without its peer address, and frame code 18, one past the table.
  // The last must not fall back to its valid follow-up elements.
  for (const auto& bytes : {event(5, 778, ByteString(12), {}, 101), event(9, 778, {}), datapathEvent(41, 5),
                            transmitStatus("01 00"_hex, 3, "0b03 0200 0407 0000"_hex),
                            transmitStatus("01 00"_hex, 18, encode(ofDatapath, ofFollowUp))}) {
    EXPECT_THAT(VendorDriver::parseVendorEvent(bytes), testing::IsEmpty()) << hexString(bytes);
  }
  EXPECT_TRUE(log.contains("Failed to convert 18 into a management frame type"));
  EXPECT_FALSE(log.contains("Failed to parse"));
}

TEST_F(VendorEvents, ThatAreMalformedAreLogged) {
  using enum ParsingError;
  // The first two rows are one byte short of the header and of the discovery record. The third
  // declares a tail of 5 bytes but has 4 inside the XTLV; the extra byte behind the XTLV must not
  // be borrowed. Among the later rows are a beacon without metadata and one whose metadata version
  // has its bytes swapped.
  const std::pair<ByteString, ParsingError> examples[] = {
      {ByteString(47), lengthOutOfBounds},
      {event(5, 778, ByteString(11)), lengthOutOfBounds},
      {encode(event(5, 778, "0c 07 a1a2a3a4a5a6 9c 01 0500  00020080"_hex), "12"_hex), lengthOutOfBounds},
      {event(5, 776, ByteString(12)), incorrectType},
      {event(7, 775, "07 01 02 0000000000"_hex), incorrectType},
      {event(10, 261, ByteString(59)), lengthOutOfBounds},
      {event(24, 1025, beaconValue), incorrectType},
      {event(24, 1025, beaconValue, "0100 0095 ffffffc4 11111111 0000000c"_hex), incorrectType},
      {event(48, 2051, withTail(encode(a, b, c), actionFrame)), incorrectType},
      {datapathEvent(25, 0, "0100 0800 0102"_hex), lengthOutOfBounds},
      {transmitStatus("02 02"_hex, 5, ofDatapath), incorrectType},
      {transmitStatus("00 01"_hex, 5, ofDatapath), incorrectType},
  };
  for (const auto& [bytes, error] : examples) {
    EXPECT_THAT(VendorDriver::parseVendorEvent(bytes), testing::IsEmpty());
    EXPECT_TRUE(log.contains(fmt::format("Failed to parse event {}: {}", hexString(bytes), WiFiError{error})))
        << hexString(bytes);
  }
  // These messages come from the rows with service type 2 and with status and reason both 2,
  // logged before the throw.
  EXPECT_TRUE(log.contains("Failed to convert 2 into service type"));
  EXPECT_TRUE(log.contains("Failed to convert status: 2, reason: 2 into NANTransferCompleteStatus"));
}

}  // namespace
}  // namespace peerlink
