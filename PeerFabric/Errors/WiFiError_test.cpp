#include "PeerFabric/Errors/WiFiError.h"

#include "PeerFabric/Errors/ErrorBridging.h"
#include "platform/errors/ErrorNumber.h"
#include "testing/Failures.h"

namespace peerlink {
namespace {

TEST(WiFiError, HasATextAndAClientCodeThatIsNeverSuccess) {
  const auto status = WiFiError::morvane80211;
  const std::tuple<WiFiError, std::string, int> examples[] = {
      {status(0), "<Morvane80211Error Success>", 7},
      {status(35), "<Morvane80211Error Resource temporarily unavailable>", 7},
      {status(-3900), "<Morvane80211Error Invalid Parameters>", 2},
      {status(-3901), "<Morvane80211Error Insufficient Memory>", 5},
      {status(-3924), "<Morvane80211Error Invalid PMK>", 6},
      {status(-3935), "<Morvane80211Error UCM Payload Invalid>", 7},
      {status(-3936), "<Morvane80211Error unknown error code[-3936]>", 7},
      {status(-3899), "<Morvane80211Error unknown error code[-3899]>", 7},
      {status(INT32_MIN), "<Morvane80211Error unknown error code[-2147483648]>", 7},
      {WiFiError{PeerlinkError{-1}}, "<PeerlinkError Unknown>", -1},
      {WiFiError{PeerlinkError::success}, "<PeerlinkError Success>", 7},
      {WiFiError{ParsingError::incorrectType}, "<ParsingError incorrectType>", 7},
      {WiFiError{TestingError{{}, "a\"b"}}, R"(<TestingError passiveDeviceFailure(reason: "a\"b")>)", 7},
  };
  for (const auto& [error, text, code] : examples) {
    EXPECT_EQ(error.what(), text);
    EXPECT_EQ(clientErrorCode(error), PeerlinkError{code}) << text;
  }
  EXPECT_EQ(clientErrorCode(std::bad_alloc{}), PeerlinkError::unavailable);
}

TEST(WiFiError, AnErrorObjectTellsTheCaseAndNothingOfItsPayload) {
  using platform::ErrorObject;
  EXPECT_EQ(errorObject(WiFiError{PeerlinkError::unavailable}), (ErrorObject{"PeerFabric.WiFiError", 1}));
  EXPECT_EQ(errorObject(WiFiError{ParsingError::lengthOutOfBounds}), (ErrorObject{"PeerFabric.WiFiError", 2}));
  EXPECT_EQ(errorObject(ParsingError::incorrectType), (ErrorObject{"PeerFabric.ParsingError", 1}));
  EXPECT_EQ(errorObject(TestingError{TestingError::Kind::timedOut}), (ErrorObject{"PeerFabric.TestingError", 3}));
}

TEST(WiFiError, MinusOneBecomesTheErrorNumberOfItsCall) {
  platform::setLastError(platform::errorFromHost(EAGAIN));
  EXPECT_NO_THROW(throwIfFailed(0));
  try {
    throwIfFailed(-1);
    FAIL();
  } catch (const WiFiError& error) {
    EXPECT_TRUE(error.is(Morvane80211Status{35}));
  }
}

}  // namespace
}  // namespace peerlink
