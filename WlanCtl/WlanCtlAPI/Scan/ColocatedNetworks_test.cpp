#include <gtest/gtest.h>

#include "testing/Hex.h"
#include "testing/MonitoredLibrary.h"
#include "testing/RecordBytes.h"

namespace wlanctl {
namespace {

using namespace platform;
using Delivered = MonitoredLibrary::Delivered;

TEST(ColocatedNetworks, ListsTheEntriesThatAreThere) {
  MonitoredLibrary library{199, {.capabilities{drvbus::Capability::band6GHz}}};
  const auto list = recordBytes(4 + 3 * 56 + 55, {{0, {9}},
                                                  {4, "6869"_hex},
                                                  {4 + 32, "02 020000000001"_hex},
                                                  {4 + 52, "d8ff"_hex},
                                                  {60, "ff"_hex},
                                                  {60 + 32, {1}}});
  const Array networks{
      Dictionary{{"SSID", "6869"_hex}, {"SSID_STR", "hi"}, {"BSSID", "2:0:0:0:0:1"}, {"RSSI", -40}},
      Dictionary{{"SSID", "ff"_hex}, {"BSSID", "0:0:0:0:0:0"}, {"RSSI", 0}},
      Dictionary{{"BSSID", "0:0:0:0:0:0"}, {"RSSI", 0}},
  };
  EXPECT_EQ(library.decode(list), (Delivered{0, networks}));
  EXPECT_EQ(library.decode(ByteString(60, 0xFF)), (Delivered{0, Array{}}));
  EXPECT_EQ(library.decode({}), Delivered{});
}

TEST(ColocatedNetworks, AreDroppedWithout6GHz) {
  EXPECT_EQ(MonitoredLibrary(199, {.capabilities = {}}).decode({}), std::nullopt);
}

}  // namespace
}  // namespace wlanctl
