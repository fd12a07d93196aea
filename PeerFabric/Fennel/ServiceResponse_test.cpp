#include "PeerFabric/Fennel/ServiceResponse.h"

#include <gtest/gtest.h>

#include "PeerFabric/Bytes/BinaryEncoder.h"
#include "testing/Failures.h"
#include "testing/Hex.h"

namespace peerlink::FennelActionFrame {
namespace {

using namespace DNSRecords;
using enum ParsingError;

const PTR television{"TV", Identifier::vidcast};

ServiceResponse pointerFrom(ByteView name) {
  return decodeValue<ServiceResponse>(
      encode(static_cast<std::uint16_t>(name.size() + 1), name, "0C 0300 0000 02 5456"_hex));
}

TEST(ServiceResponse, ReadsServiceTypesOfCodesAndLabels) {
  const std::pair<ByteString, std::string_view> rows[] = {
      {"C001"_hex, "_vidcast._tcp.local"},
      {"C005"_hex, "_aurel._udp.local"},
      {"C009 C00B"_hex, "_flingbox._udp.local"},
      {"C001 C004"_hex, "_vidcast._tcp.local"},
      {"02 5F61 C00A"_hex, "_a._tcp.local"},
      {"02 5F61 04 5F756470 C00C"_hex, "_a._udp.local"},
      {"02 5F61 03 746370 05 6C6F63616C"_hex, "_a._tcp.local"},
      {"C00C C003 04 5F756470"_hex, "_vidcast._udp.local"},
  };
  for (const auto& [name, text] : rows) EXPECT_EQ(textOf(pointerFrom(name).name().identifier), text);
}

TEST(ServiceResponse, RefusesMalformedServiceTypes) {
  const std::pair<ByteString, ParsingError> rows[] = {
      {{}, lengthOutOfBounds},
      {"C0"_hex, lengthOutOfBounds},
      {"C000"_hex, lengthOutOfBounds},
      {"C00F"_hex, lengthOutOfBounds},
      {"C101"_hex, lengthOutOfBounds},
      {"02 5F61 04 5F746370"_hex, lengthOutOfBounds},
      {"02 C328 C00A"_hex, lengthOutOfBounds},
      {encode("40"_hex, ByteString(64, 'a'), "C00A"_hex), lengthOutOfBounds},
      {encode("C001"_hex, ByteString(253)), lengthOutOfBounds},
      {"C00D"_hex, incorrectType},
      {"C00E"_hex, incorrectType},
      {"C00A"_hex, incorrectType},
      {"C003 C001"_hex, incorrectType},
      {"C003 C006"_hex, incorrectType},
      {"C00C C001"_hex, incorrectType},
      {"C003 01 78"_hex, incorrectType},
      {"C003 03 746370 C00A"_hex, incorrectType},
      {"C003 03 746370 02 6C6F"_hex, incorrectType},
  };
  for (const auto& row : rows)
    EXPECT_THAT([&] { pointerFrom(row.first); }, failsWith(row.second)) << hexString(row.first);
}

TEST(ServiceResponse, ReadsTextAndServiceRecords) {
  EXPECT_EQ(decodeValue<ServiceResponse>("0600 02 5456 C001 10 0400 0200 0178 EEEE"_hex),
            (ServiceResponse{TXT{television, {1, 'x'}}}));
  for (const auto& domain : {"C00C"_hex, "C011"_hex, "05 6C6F63616C"_hex}) {
    const auto value = encode("0600 02 5456 C001 21 0C00 0000 0100 0200 1F90 03 64656E"_hex, domain);
    EXPECT_EQ(decodeValue<ServiceResponse>(value), (ServiceResponse{SRV{television, 8080, "den", 1, 2}}));
  }
}

TEST(ServiceResponse, RefusesMalformedRecords) {
  const std::pair<ByteString, ParsingError> rows[] = {
      {"0300 C001 0C 0300 0300 02 5456"_hex, lengthOutOfBounds},
      {"0300 C001 0C FFFF 0000 02 5456"_hex, lengthOutOfBounds},
      {"0400 02 5456 10 0100 0000 00"_hex, lengthOutOfBounds},
      {"0600 02 5456 C001 10 0300 0000 0178"_hex, lengthOutOfBounds},
      {"0300 C001 34 0300 0000 02 5456"_hex, incorrectType},
      {"0300 C001 0C 0300 0000 02 C328"_hex, incorrectType},
      {"0600 02 5456 C001 21 0C00 0000 0100 0200 1F90 03 64656E C012"_hex, incorrectType},
  };
  for (const auto& row : rows) {
    EXPECT_THAT([&] { decodeValue<ServiceResponse>(row.first); }, failsWith(row.second)) << hexString(row.first);
  }
}

}  // namespace
}  // namespace peerlink::FennelActionFrame
