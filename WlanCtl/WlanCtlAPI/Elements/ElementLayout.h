#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Elements/ElementKind.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// The tables that the element parsers are made of. Offsets count from the start of a body or value, behind its length.
namespace wlanctl {

/// Reads what a field table cannot express, and gives a status.
using BodyReader = std::int32_t(ByteView body, Dictionary& into);

/// An element of which the first counts.
struct ElementLayout {
  enum class Walk {
    lenient,  ///< An element that is cut ends the search.
    limited,  ///< Also refuses a blob longer than a scan result's.
    strict,   ///< Also refuses a cut element in front of the one sought.
  };

  ElementKind kind;
  const char* key = nullptr;  ///< Of the element's dictionary; without one its entries go straight into the result.
  Fields fields{};
  BodyReader* readMore = nullptr;
  Walk walk = Walk::lenient;
  std::int32_t statusWhenAbsent = 0;

  /// The element's dictionary is stored only after success.
  std::int32_t parse(ByteView blob, Dictionary& result) const;
};

/// One kind of attribute in the list inside a vendor element.
struct AttributeLayout {
  std::uint8_t type = 0;
  std::uint8_t shortest = 0;
  std::uint8_t longest = ElementKind::longestBody;
  const char* versionKey = nullptr;
  const char* dataKey = nullptr;  ///< Takes the whole value.
  const char* textKey = nullptr;  ///< Likewise.
  Fields fields{};
  BodyReader* readMore = nullptr;
};

/// Skips attributes that are not in `table` or, where they have versions, not of version 1. One that is cut or of a
/// wrong length gives `statusWhenMalformed`.
std::int32_t readAttributes(TLVReader attributes, std::span<const AttributeLayout> table,
                            std::int32_t statusWhenMalformed, Dictionary& into);

/// Bytes that are not UTF-8 make no text object, which callers know as `kM11NoMemoryErr`.
std::int32_t storeText(ByteView text, const char* key, Dictionary& into);

/// The byte that both the interworking element and a FILS discovery frame carry.
inline constexpr Field accessNetworkOptionFields[] = {
    {0, fields::bits(0, 4, fields::i8), "INTERWORKING_ACCESS_NETWORK_TYPE"},
    {0, fields::bit(4), "INTERWORKING_ACCESS_INTERNET"},
    {0, fields::bit(5), "INTERWORKING_ACCESS_ASRA"},
    {0, fields::bit(6), "INTERWORKING_ACCESS_ESR"},
    {0, fields::bit(7), "INTERWORKING_ACCESS_UESA"},
};

/// What an RSN element and a FILS discovery frame both tell of the first byte of the RSN capabilities. They differ in
/// the width of their numbers.
template <class Count>
void readRSNCapabilities(std::uint8_t capabilities, Dictionary& into) {
  static constexpr Field flags[] = {
      {0, fields::bit(0), "PRE_AUTH"}, {0, fields::bit(6), "MFP_REQUIRED"}, {0, fields::bit(7), "MFP_CAPABLE"}};
  constexpr Count replayCounters[] = {1, 2, 4, 16};
  readFields(platform::bytesOf(capabilities), flags, into);
  into.set("PTKSA_REPLAY_COUNTERS", replayCounters[capabilities >> 2 & 3]);
  into.set("GTKSA_REPLAY_COUNTERS", replayCounters[capabilities >> 4 & 3]);
}

}  // namespace wlanctl
