/*
 * Checks how requests reach the driver and what comes back. EitherPath runs each test twice
 * against a virtual radio, once for each preferred path, and expects the same results on both,
 * apart from the status of a failed raw call. UserClientPath replaces the connection with a
 * RecordingClient, whose notes show the selector, input length and output room that the transport
 * chose. Its tests cover the limits of the two blocks, the returned value and length, and the
 * refusal while no connection is bound.
 */
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"

#include "platform/drvbus/InterfaceRecords.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"
#include "testing/LibraryHandle.h"

namespace wlanctl {
namespace {

using standins::radio::VirtualRadio;

morvane80211req requestFor(Request type, MutableBytes data) {
  return {.req_type = rawValue(type), .req_len = static_cast<std::uint32_t>(data.size()), .req_data = data.data()};
}

/// The parameter says whether the driver prefers the user client.
class EitherPath : public testing::TestWithParam<bool> {
 protected:
  // The order matters: members are built from top to bottom, so the radio is running before the
  // handle is opened for en0.
  platform::Simulation simulation;
  VirtualRadio& radio = VirtualRadio::start({.prefersUserClient = GetParam()});
  LibraryHandle handle{"en0"};
};
INSTANTIATE_TEST_SUITE_P(Transport, EitherPath, testing::Bool());

TEST_P(EitherPath, CarriesRecordsBothWays) {
  drvbus::morvane80211_country_code_data country{.cc{'D', 'E'}};
  auto request = requestFor(Request::countryCode, platform::mutableBytesOf(country));
  ASSERT_EQ(Morvane80211RawSet(handle, &request), 0);
  char code[3]{};
  request = requestFor(Request::countryCode, platform::mutableBytesOf(code));
  ASSERT_EQ(Morvane80211RawGet(handle, &request), 0);
  EXPECT_STREQ(code, "DE");

  drvbus::morvane80211_virt_if_create_data creation{.mac{2}, .role = decltype(creation.role)::nanManagement};
  request = requestFor(Request::virtualInterfaceCreate, platform::mutableBytesOf(creation));
  ASSERT_EQ(Morvane80211RawSet(handle, &request), 0);
  // The name was not sent; the driver wrote it into the same record, although the request is a
  // set.
  EXPECT_STREQ(creation.name, "nan0");

  ByteString large(sizeof(drvbus::morvane80211_debug_info));
  request = requestFor(Request::debugInfo, large);
  EXPECT_EQ(Morvane80211RawSet(handle, &request), 0);
}

TEST_P(EitherPath, LeavesTheCauseOfAFailureAsTheLastError) {
  radio.refuse({.status = errors::busy});
  auto request = requestFor(Request::disassociate, {});
  // A raw call passes on the ioctl's -1, so only the last error tells the cause there.
  EXPECT_EQ(Morvane80211RawSet(handle, &request), GetParam() ? errors::busy : -1);
  EXPECT_EQ(Morvane80211LastError(), errors::busy);

  std::int32_t word = 0;
  MorvaneValueRef copy = nullptr;
  const std::function<std::int32_t()> calls[] = {
      [&] { return Morvane80211Get(handle, MORVANE80211_IOC_RATE, 0, &word, sizeof word); },
      [&] { return Morvane80211Set(handle, MORVANE80211_IOC_RATE, 0, &word, sizeof word); },
      [&] { return Morvane80211CopyValue(handle, MORVANE80211_IOC_SSID, nullptr, &copy); },
      [&] { return Morvane80211Scan(handle, &copy, nullptr); },
  };
  for (const auto error : {errors::busy, errors::invalidArgument}) {
    radio.stopRefusing();
    radio.refuse({.status = error});
    for (const auto& call : calls) {
      // Reset before each call, so that an error left by the previous one cannot satisfy the
      // check. For errors::invalidArgument a typed call's status is mapped to kM11ParamErr, but
      // the last error must remain the driver's own.
      platform::setLastError(0);
      EXPECT_NE(call(), 0);
      EXPECT_EQ(Morvane80211LastError(), error);
    }
  }
  EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_RATE, 0, &word, 1), kM11ParamErr);
  EXPECT_EQ(Morvane80211Scan(nullptr, &copy, nullptr), kM11ParamErr);
  EXPECT_EQ(Morvane80211Get(handle, 999, 0, &word, 1), kM11NotSupportedErr);
  // Type 999 is refused by the library, not by the driver, so the library's own status becomes the
  // last error.
  EXPECT_EQ(Morvane80211LastError(), kM11NotSupportedErr);
}

/// Notes what the last call brought, and answers with the byte 7.
struct RecordingClient final : drvbus::UserClient {
  drvbus::CallResult call(std::uint32_t calledSelector, ByteView input, MutableBytes output) override {
    selector = calledSelector;
    // The length is read at the normal block's offset for large blocks too, so both blocks must
    // keep it in the same place.
    inputLength = platform::loadPrefix<std::uint32_t>(input.subspan(offsetof(drvbus::RequestBlock, length))).value();
    outputRoom = output.size();
    return {0, platform::copyPrefix(output, ByteString{7})};
  }
  std::int32_t callAsync(std::uint32_t, ByteView, drvbus::NotificationPort::Sender) override { return 0; }
  std::shared_ptr<drvbus::EventRing> mapEventRing() override { return nullptr; }

  std::optional<std::uint32_t> selector;
  std::size_t inputLength = 0;
  std::size_t outputRoom = 0;
};

class UserClientPath : public testing::Test {
 protected:
  UserClientPath() {
    // The binding owns the client, and the plain pointer only looks at its notes. After a test
    // sets another binding, the pointer must not be used.
    inside.setBinding({"en0", Binding::Path::userClient, drvbus::Connection{std::unique_ptr<RecordingClient>{client}}});
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  LibraryHandle handle;
  Handle& inside = *Morvane80211Ref{handle};
  RecordingClient* client = new RecordingClient;
};

TEST_F(UserClientPath, ChoosesBlockInputAndOutput) {
  using enum Direction;
  constexpr std::uint32_t normal = drvbus::selectors::request, large = drvbus::selectors::largeRequest;
  // The edges lie at 15,360 bytes for the normal block and 245,760 for the large one. One byte
  // more is refused, except for a normal get: it sends no input but still offers 15,361 bytes of
  // output. A get without data offers the four bytes of the value.
  const struct {
    Direction direction;
    Request type;
    std::size_t length;
    std::optional<std::uint32_t> selector;  // none: refused before the driver hears of it
    std::size_t inputLength, outputRoom;
  } cases[] = {
      {get, Request::ssid, 0, normal, 0, 4},
      {get, Request::ssid, 15'360, normal, 15'360, 15'360},
      {get, Request::ssid, 15'361, normal, 0, 15'361},
      {set, Request::ssid, 15'360, normal, 15'360, 0},
      {set, Request::ssid, 15'361},
      {set, Request::peerStatistics, 8, normal, 8, 8},
      {get, Request::trapMiniDump, 245'760, large, 245'760, 245'760},
      {get, Request::trapMiniDump, 245'761},
      {set, Request::fennelControl, 8, large, 8, 8},
      {set, Request::fennelControl, 245'761},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(&one - cases);
    *client = {};
    ByteString data(one.length);
    EXPECT_EQ(transact(inside, one.direction, one.type, data).status, one.selector ? 0 : errors::invalidArgument);
    EXPECT_EQ(std::tie(client->selector, client->inputLength, client->outputRoom),
              std::tie(one.selector, one.inputLength, one.outputRoom));
  }
}

TEST_F(UserClientPath, BringsBackValueAndLength) {
  EXPECT_EQ(transact(inside, Direction::get, Request::associateResult).value, 7);
  ByteString data(8);
  EXPECT_EQ(transact(inside, Direction::set, Request::peerStatistics, data).length, 1U);
  EXPECT_EQ(transact(inside, Direction::set, Request::ssid, data).length, 8U);

  morvane80211req lengthWithoutData{.req_type = rawValue(Request::ssid), .req_len = 4};
  EXPECT_EQ(Morvane80211RawSet(handle, &lengthWithoutData), errors::invalidArgument);
}

TEST_F(UserClientPath, SendsOnlyTheWholeWordDumpInALargeBlock) {
  using namespace std::string_view_literals;
  // The sv suffix keeps the written zero in the first and last text, which a plain C string would
  // drop from its length.
  for (const auto text : {"dump\0"sv, "dump"sv, "dumps\0"sv}) {
    auto data = platform::copyOf(platform::asBytes(text));
    transact(inside, Direction::get, Request::cardSpecific, data);
    EXPECT_EQ(client->selector == drvbus::selectors::largeRequest, text == "dump\0"sv) << text;
  }
}

TEST_F(UserClientPath, RefusesRequestsWhileTheHandleIsBoundAnew) {
  // This binding names the user client's path but brings no connection.
  inside.setBinding({"en0", Binding::Path::userClient});
  EXPECT_EQ(transact(inside, Direction::get, Request::ssid).status, platform::kernel::noDevice);
  EXPECT_TRUE(log.contains("WiFi is in the middle of recovery, ignore command, type 1/'MORVANE80211_IOC_SSID'"));
}

}  // namespace
}  // namespace wlanctl
