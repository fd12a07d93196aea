#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211Status.h"
#include "WlanCtl/WlanCtlAPI/Status/AssociationResult.h"

namespace wlanctl {
namespace {

TEST(Status, GivesTheTextOfEachNumberSpace) {
  const std::pair<const char*, const char*> cases[] = {
      {Morvane80211ErrToStr(0), "No Error"},
      {Morvane80211ErrToStr(22), "Invalid argument"},
      {Morvane80211ErrToStr(-3928), "Ref not bound"},
      {Morvane80211ErrToStr(-3932), "Unknown error"},
      {Morvane80211ErrToStr(-1), "Unknown error"},
      {Morvane80211ErrToStr(5000), "Unknown error"},
      {convertMorvane80211ReturnToString(0xE0821011), "access point full"},
      {convertMorvane80211ReturnToString(0xE0823017), "802.1X authentication failed"},
      {convertMorvane80211ReturnToString(0xE0822406), "Join Timeout"},
      {convertMorvane80211ReturnToString(0xE0821002), "unknown IEEE status"},
      {convertMorvane80211ReturnToString(1), "unknown Morvane80211 ReturnToString"},
      {convertMorvane80211IOCTLToString(-1), "MORVANE80211_IOC_CARD_SPECIFIC"},
      {convertMorvane80211IOCTLToString(300), "unknown Morvane80211_IOC_"},
      {convertMorvane80211IOCTLToString(421), "MORVANE80211_CTP_LEGEND"},
      {convertMorvane80211IOCTLToString(425), "MORVANE80211_IOC_SSID_TRANSITION_SUPPORT"},
      {convertMorvane80211IOCTLToString(426), "Error Invalid ioctl"},
      {convertMorvane80211EventToString(49), "MORVANE80211_M_RESET_INTERFACE"},
      {convertMorvane80211EventToString(69), "unknown MORVANE80211_M_"},
  };
  for (const auto& [text, expected] : cases) EXPECT_STREQ(text, expected);
}

TEST(Status, FindsTheErrorNumberOfADriverCode) {
  EXPECT_EQ(convertMorvane80211ReturnToErrno(0xE0821804), 82);
  EXPECT_EQ(convertMorvane80211ReturnToErrno(0xE0823017), 23);
  EXPECT_EQ(convertMorvane80211ReturnToErrno(0xE0820001), 0);
}

TEST(Status, MapsAssociationResults) {
  const std::pair<int, int> cases[] = {{0, -3902},  {1, 0},      {9, -3905},  {10, -3913},
                                       {24, -3927}, {25, -3936}, {35, -3946}, {36, -3902}};
  for (const auto& [result, status] : cases) EXPECT_EQ(errorForAssociateResult(result), status) << result;
}

}  // namespace
}  // namespace wlanctl
