#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "WlanCtl/WlanCtlAPI/Elements/ElementKind.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// The element parsers are built from these tables. Offsets count from the start of a body or value, after its length
/// field.
namespace wlanctl {

/// A body reader reads what a field table cannot express, and returns a status.
using BodyReader = std::int32_t(ByteView body, Dictionary& into);

/// Describes one kind of element. Only the first element of that kind in a blob is read.
struct ElementLayout {
  enum class Walk {
    lenient,  ///< A truncated element ends the search.
    limited,  ///< In addition, a blob longer than a scan result's is refused.
    strict,   ///< In addition, a truncated element before the wanted one is refused.
  };

  ElementKind kind;
  /// The key of the element's dictionary. If it is null, the entries go straight into the result.
  const char* key = nullptr;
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
  const char* dataKey = nullptr;  ///< The whole value is stored as data under this key.
  const char* textKey = nullptr;  ///< The whole value is stored as a text under this key.
  Fields fields{};
  BodyReader* readMore = nullptr;
};

/// Skips attributes that are not in `table`, and versioned ones whose version is not 1. An attribute that is truncated
/// or has the wrong length gives `statusWhenMalformed`.
std::int32_t readAttributes(TLVReader attributes, std::span<const AttributeLayout> table,
                            std::int32_t statusWhenMalformed, Dictionary& into);

/// Returns `kM11NoMemoryErr`, as callers expect, if the bytes are not UTF-8.
std::int32_t storeText(ByteView text, const char* key, Dictionary& into);

/// Both the interworking element and a FILS discovery frame carry this byte.
inline constexpr Field accessNetworkOptionFields[] = {
    {0, fields::bits(0, 4, fields::i8), "INTERWORKING_ACCESS_NETWORK_TYPE"},
    {0, fields::bit(4), "INTERWORKING_ACCESS_INTERNET"},
    {0, fields::bit(5), "INTERWORKING_ACCESS_ASRA"},
    {0, fields::bit(6), "INTERWORKING_ACCESS_ESR"},
    {0, fields::bit(7), "INTERWORKING_ACCESS_UESA"},
};

/// Reads the first byte of the RSN capabilities, which an RSN element and a FILS discovery frame both carry. The two
/// report their replay counters in different widths.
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
