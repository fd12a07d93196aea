/*
 * Types for measuring distance between devices: the older offer, what a device knows of its
 * location, the FTM session handshake, and the resulting report. Structs with optional or counted
 * parts declare a `read`, which tests the control bits or the count before it takes what follows.
 * The other, `Ranging`, keeps its tail as raw bytes.
 */
#pragma once

#include "PeerFabric/Addresses/WiFiAddress.h"
#include "PeerFabric/NAN/NANReasonCode.h"
#include "PeerFabric/NANAttribute/AttributeType.h"
#include "PeerFabric/NANAvailability/NANScheduleEntry.h"

namespace peerlink::NANAttribute {

/// The ranging offer of the first NAN release.
struct Ranging {
  static constexpr auto attributeType = AttributeType::ranging;

  WiFiAddress macAddress;
  ByteString data;  ///< The unparsed map control, ranging protocol and availability.

  bool operator==(const Ranging&) const = default;
};
BOOST_DESCRIBE_STRUCT(Ranging, (), (macAddress, data))

/// What the sender knows of its own location.
struct RangingInformation {
  static constexpr auto attributeType = AttributeType::rangingInformation;

  // The first three bits only state what the sender knows. The last one also changes the layout,
  // since it announces the two bytes of `lastMovementIndication`.
  enum class LocationInformation : std::uint8_t {
    localCoordinates = 0x01,
    geospatialCoordinates = 0x02,
    civicLocation = 0x04,
    lastMovementIndicationPresent = 0x08,
  };

  BitSet<LocationInformation> locationInformation;
  // Empty when the bit is clear, which differs from a received value of 0.
  std::optional<std::uint16_t> lastMovementIndication;

  static RangingInformation read(BinaryDecoder& in);
  bool operator==(const RangingInformation&) const = default;
};
BOOST_DESCRIBE_STRUCT(RangingInformation, (), (locationInformation, lastMovementIndication))

BOOST_DEFINE_FIXED_ENUM_CLASS(RangingStep, std::uint8_t, request, response, termination)

BOOST_DEFINE_FIXED_ENUM_CLASS(RangingStatus, std::uint8_t, accepted, rejected)

/// One step of the handshake that starts or ends a session of fine timing measurement (FTM).
struct RangingSetup {
  // The namespace is spelled out because `AttributeType` inside this struct is the alias for
  // `RangingStep`.
  static constexpr auto attributeType = NANAttribute::AttributeType::rangingSetup;

  using AttributeType = RangingStep;
  using Status = RangingStatus;

  // The two `Present` bits decide which parts `read` takes after the fixed fields.
  // `rangingReportRequired` adds no bytes.
  enum class Control : std::uint8_t {
    rangingReportRequired = 0x01,
    fineTimingMeasurementParametersPresent = 0x02,
    scheduleEntriesPresent = 0x04,
  };

  /// The parameters take three bytes in the attribute.
  struct FineTimingMeasurementParameters {
    // Only the low 24 bits are filled by `read`. The accessors below cover bits 0 to 20, and the
    // upper three stay available here.
    std::uint32_t rawValue{};

    // The fields are packed from the lowest bit up, with widths of 4, 6, 5 and 6 bits. For
    // 0x0A1234 the four accessors give 4, 35, 4 and 20.
    std::uint8_t maximumBurstDuration() const { return bits<0, 4>(rawValue); }
    std::uint8_t minimumDeltaFineTimingMeasurement() const { return bits<4, 6>(rawValue); }
    std::uint8_t maximumFineTimingMeasurementsPerBurst() const { return bits<10, 5>(rawValue); }
    std::uint8_t fineTimingMeasurementFormatAndBandwidth() const { return bits<15, 6>(rawValue); }

    static FineTimingMeasurementParameters read(BinaryDecoder& in);
    bool operator==(const FineTimingMeasurementParameters&) const = default;
  };

  std::uint8_t dialogToken{};
  // Step and status share one byte, which `read` passes in whole.
  SplitBitEnum<AttributeType, Status> typeAndStatus;
  NANReasonCode reason{};
  BitSet<Control> control;
  std::optional<FineTimingMeasurementParameters> fineTimingMeasurementParameters;
  // Stays empty when `scheduleEntriesPresent` is clear, so test `control` to learn whether the
  // sender included a schedule.
  std::vector<NANScheduleEntry> scheduleEntries;

  static RangingSetup read(BinaryDecoder& in);
  bool operator==(const RangingSetup&) const = default;
};
BOOST_DESCRIBE_STRUCT(RangingSetup::FineTimingMeasurementParameters, (), (rawValue))
BOOST_DESCRIBE_STRUCT(RangingSetup, (),
                      (dialogToken, typeAndStatus, reason, control, fineTimingMeasurementParameters, scheduleEntries))

/// The distances that an FTM session measured.
struct FineTimingMeasurementRangeReport {
  static constexpr auto attributeType = AttributeType::fineTimingMeasurementRangeReport;

  struct Entry {
    std::uint32_t startTime{};
    WiFiAddress bssid;
    /// The three bytes of the range, in transmission order.
    std::uint8_t rangeEntry1{};
    // The bytes stay separate, so whoever needs the range as one number must join them.
    std::uint8_t rangeEntry2{};
    std::uint8_t rangeEntry3{};
    std::uint8_t maximumRangeErrorExponent{};

    bool operator==(const Entry&) const = default;
  };

  // The count byte is not kept; the size of the vector takes its place. As the count is one byte,
  // `read` yields at most 255 entries.
  std::vector<Entry> entries;

  static FineTimingMeasurementRangeReport read(BinaryDecoder& in);
  bool operator==(const FineTimingMeasurementRangeReport&) const = default;
};
BOOST_DESCRIBE_STRUCT(FineTimingMeasurementRangeReport::Entry, (),
                      (startTime, bssid, rangeEntry1, rangeEntry2, rangeEntry3, maximumRangeErrorExponent))
BOOST_DESCRIBE_STRUCT(FineTimingMeasurementRangeReport, (), (entries))

}  // namespace peerlink::NANAttribute
