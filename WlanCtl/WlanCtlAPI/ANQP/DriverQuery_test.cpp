/*
 * Tests driver queries against a simulated radio. Some go all the way: `request` sends, the radio
 * answers, and `next` gives what the client receives. Others hand an event payload straight to
 * `decode` and set the bytes of the result record with `answer`. `pending().take()` shows whether
 * a query was left behind, which would make the following request fail as busy.
 */
#include <gtest/gtest.h>

#include "WlanCtl/WlanCtlAPI/Handle/Handle.h"
#include "testing/Hex.h"
#include "testing/LibraryHandle.h"
#include "testing/MonitoredLibrary.h"
#include "testing/RecordBytes.h"

namespace wlanctl {
namespace {

using platform::Array, platform::Dictionary, platform::recordBytes, platform::Value;
using Delivered = MonitoredLibrary::Delivered;

const Dictionary hotspot{{"BSSID", "2:0:0:0:0:a"}, {"CHANNEL", 149}};

class DriverQuery : public testing::Test, protected MonitoredLibrary {
 protected:
  DriverQuery() : MonitoredLibrary{57} {}

  std::int32_t request(Value query, Value networks = Array{hotspot}, Value protocol = 0) {
    Value parameters = Dictionary{{"GAS_PROTOCOL", protocol}, {"GAS_QUERY", query}, {"GAS_NETWORKS", networks}};
    return Morvane80211GasRequest(handle, platform::borrowedRef(parameters));
  }

  PendingQuery& pending() { return handle->binding()->pending->anqp; }

  // Marks a query as pending without sending a request, so that the payload meets a client that is
  // waiting for it.
  std::optional<Delivered> decodeWhilePending(platform::ByteView payload) {
    pending().putBack({});
    return decode(payload);
  }
};

TEST_F(DriverQuery, SortsAndSplitsTheQuery) {
  ASSERT_EQ(request(Array{2, 258, "skipped", 3, 263}, Array{hotspot, hotspot}), 0);
  // The size 1800 is 24, for the 20 bytes of query behind it. "skipped" leaves no trace, and both
  // lists run downwards: 0701 0201 is 263, 258, and 0302 is 3, 2. The channel 9500 is 149.
  EXPECT_EQ(radio.requests().back().data,
            recordBytes(1300, {{8, "1800  0001 0400 0701 0201  dddd 0800 506f9a11 0100 0302"_hex},
                               {528, {2}},
                               {536, "9500 02000000000a 00000000 9500 02000000000a"_hex}}));
  EXPECT_EQ(request(Array{258}), errors::busy);
}

TEST_F(DriverQuery, RefusesWhatDoesNotFit) {
  // 255 entries are allowed, but these take too many bytes: 4 + 254 * 2 for the IDs and 11 for the
  // Hotspot 2.0 element make 523. The 255 IDs at the end of the test need 514 and fit.
  Array mixed(254, 258);
  mixed.emplace_back(3);
  for (const Value& query : Array{Array{}, Array(256, 258), mixed, Array{65536}, 258}) {
    EXPECT_EQ(request(query), kM11ParamErr);
  }
  for (const Value& networks : Array{Array{}, Array(64, hotspot), Array{Dictionary{{"BSSID", "2:0:0:0:0:a"}}},
                                     Array{Dictionary{{"BSSID", "2:0"}, {"CHANNEL", 1}}}}) {
    EXPECT_EQ(request(Array{258}, networks), kM11ParamErr);
  }
  EXPECT_EQ(request(Array{258}, Array{hotspot}, 1), kM11NotSupportedErr);
  EXPECT_EQ(request(Array{258}, Array{hotspot}, "0"), kM11ParamErr);
  EXPECT_TRUE(radio.requests().empty());
  // A refused request must not leave a query pending, or the good one below would get busy.
  EXPECT_FALSE(pending().take());
  EXPECT_EQ(request(Array(255, 258), Array(63, hotspot)), 0);
}

TEST_F(DriverQuery, DeliversTheBasicElementsThatWereAskedFor) {
  radio.configure([](auto& configuration) {
    configuration.networks = {{.bssid{2, 0, 0, 0, 0, 10},
                               .channel = 149,
                               .anqpElements{{258, "0208"_hex},
                                             {261, "04 5a03ba17"_hex},
                                             {262, "0d"_hex},
                                             {264, "00030001 00"_hex},
                                             {0xDDDD, "506f9a11 0200 02030405"_hex},
                                             {0xDDDD, "506f9a11 0300 04 656e67 6f"_hex}}}};
  });
  ASSERT_EQ(request(Array{261, 262, 264, 2, 3}), 0);
  // The venue name is missing because nobody asked for it. The address types, the empty cellular
  // list and the Hotspot 2.0 capabilities were asked for, but basic detail leaves them out.
  const Dictionary result{
      {"ANQP_STATUS", 0},
      {"CHANNEL", 149},
      {"CHANNEL_FLAGS", 0},
      {"BSSID", "2:0:0:0:0:a"},
      {"ANQP_ROAMING_CONSORTIUM_OI_LIST", Array{"5A03BA17"}},
      {"ANQP_OPERATOR_NAMES_LIST", Array{Dictionary{{"ANQP_LANG_CODE", "eng"}, {"ANQP_OPERATOR_NAME", "o"}}}},
  };
  EXPECT_EQ(next(), (Delivered{0, Array{result}}));
  EXPECT_FALSE(pending().take());
}

TEST_F(DriverQuery, KeepsItsResultsFromOthersWhoListenAndAsk) {
  radio.configure([](auto& configuration) {
    configuration.networks = {{.bssid{2, 0, 0, 0, 0, 10}, .channel = 149, .anqpElements{{268, "0161"_hex}}}};
  });
  struct Rival {
    LibraryHandle handle{"en0"};
    Value query = Dictionary{{"GAS_PROTOCOL", 0}, {"GAS_QUERY", Array{268}}, {"GAS_NETWORKS", Array{hotspot}}};
    bool isAsking = false;
  } rival;
  // The rival alternates: when the other client's query ends, its attempt to read the results must
  // fail, and it asks for itself. The next event is its own, and now the read must succeed.
  const auto interfere = [](void* context, std::uint32_t, void*, std::uint32_t) {
    auto& [handle, query, isAsking] = *static_cast<Rival*>(context);
    const bool isOwnEvent = std::exchange(isAsking, !isAsking);
    ByteString record(6158);
    morvane80211req request{.req_type = 200, .req_len = 6158, .req_data = record.data()};
    EXPECT_EQ(Morvane80211RawGet(handle, &request) == 0, isOwnEvent);
    EXPECT_TRUE(isOwnEvent || Morvane80211GasRequest(handle, platform::borrowedRef(query)) == 0);
  };
  const MorvaneQueue queue{platform::SerialQueue{"rival"}};
  Morvane80211RawEventMonitoringInit(rival.handle, &queue, {interfere, nullptr, &rival});
  Morvane80211StartMonitoringEvent(rival.handle, 57);
  for (int round = 0; round < 5; ++round) {
    ASSERT_EQ(request(Array{268}), 0);
    EXPECT_EQ(next().value().status, 0);
    EXPECT_FALSE(next()) << "the rival's query has ended";
  }
}

TEST_F(DriverQuery, GoesOnWhenThatOfAnotherClientEnds) {
  radio.configure([](auto& configuration) {
    configuration.networks = {{.bssid{2, 0, 0, 0, 0, 10}, .channel = 149, .anqpElements{{268, "0161"_hex}}}};
  });
  // The other client's query ends once in success with one result and once in a timeout with none.
  // Neither may decide the status of this one.
  for (const auto& payload : {"10000000 01000000 00000000"_hex, "00000000 00000000 02000000"_hex}) {
    const auto endOther = [&] {
      radio.injectEvent(standins::radio::Role::infrastructure, drvbus::Event::gasDone, payload);
    };
    ASSERT_EQ(request(Array{268}), 0);
    endOther();
    EXPECT_EQ(next().value().status, 0);

    // With the delay, an event from before the request arrives while the new query is waiting.
    // Both results must still come, whatever count that event gives.
    delayEvents(200ms);
    endOther();
    ASSERT_EQ(request(Array{268}, Array{hotspot, hotspot}), 0);
    const auto [status, results] = next().value();
    EXPECT_EQ(status, 0);
    EXPECT_EQ(results.as<Array>().value().size(), 2U);
  }
}

TEST_F(DriverQuery, HasItsResultsAlsoIfTheDriverIsBusyForAMomentWhenItEnds) {
  radio.configure([](auto& configuration) {
    configuration.networks = {{.bssid{2, 0, 0, 0, 0, 10}, .channel = 149, .anqpElements{{268, "0161"_hex}}}};
  });
  ASSERT_EQ(request(Array{268}), 0);
  // These refusals may only delay the results, which is why `fetchResults` passes busy on as it
  // is.
  radio.refuse({.status = errors::busy, .number = Request::gasResults, .times = 5});
  const auto [status, results] = next().value();
  EXPECT_EQ(status, 0);
  EXPECT_EQ(results.as<Array>().value().size(), 1U);
}

TEST_F(DriverQuery, HasItsResultsAlsoIfItEndsBeforeItsRequestIsAnswered) {
  answer(200, {{0, "0600 0000 0000 0600 02000000000a 0c01 0200 0161"_hex}});
  pending().start({}, [&] {
    // The end arrives before the request has returned. It delivers nothing yet but must not be
    // lost: `next` gives the result afterwards.
    EXPECT_FALSE(decode("10000000 01000000 00000000"_hex));
    return 0;
  });
  EXPECT_EQ(next().value().status, 0);
}

TEST_F(DriverQuery, AFailedEventGivesAnEmptyArray) {
  // A payload is three 32-bit numbers: the size of the data, the count of results and the status.
  // The size 01180000 is 6145, one more than a record has room for, and the last payload but one
  // ends a byte early.
  const std::pair<ByteString, std::int32_t> cases[] = {
      {"10000000 01000000 01000000"_hex, kM11UnspecifiedFailureErr},
      {"10000000 01000000 02000000"_hex, kM11TimeoutErr},
      {"10000000 01000000 03000000"_hex, kM11UnknownErr},
      {"10000000 01000000 04000000"_hex, 82},
      {"00000000 01000000 00000000"_hex, kM11ParamErr},
      {"01180000 01000000 00000000"_hex, kM11ParamErr},
      {"10000000 01000000 000000"_hex, kM11ParamErr},
      {"10000000 01000000 00000000"_hex, kM11UnknownErr},  // the radio has no result
  };
  for (const auto& [payload, status] : cases) {
    EXPECT_EQ(decodeWhilePending(payload), (Delivered{status, Array{}}));
    EXPECT_FALSE(pending().take());
  }
}

TEST_F(DriverQuery, DoesNotTrustTheResults) {
  const auto twoResults = "10000000 02000000 00000000"_hex;
  // The record claims 3 bytes of elements, less than the 4 of a header, so it is passed over and
  // the array stays empty.
  answer(200, {{0, "0600 0000 0000 0300 02000000000a"_hex}});
  EXPECT_EQ(decodeWhilePending(twoResults), (Delivered{0, Array{}}));

  // The length ffff is more than the record holds, yet its element is read. The radio repeats this
  // answer without end, so the limit of 63 networks stops the loop.
  answer(200, {{0, "0600 0000 0000 ffff 02000000000a 0c01 0200 0161"_hex}});
  const auto endless = decodeWhilePending("10000000 ffffffff 00000000"_hex).value().object.as<Array>().value();
  ASSERT_EQ(endless.size(), 63);
  EXPECT_EQ(endless[0]["ANQP_DOMAIN_NAME_LIST"], Value{Array{"a"}});

  answer(200, {{0, "0600 0000 0500 0600 02000000000a 0c01 0200 0161"_hex}});
  // The second fetch fails, so the first answer is delivered along with the error. Because of its
  // status 5, the elements in it are not read.
  radio.refuse({.status = errors::networkDown, .number = Request::gasResults, .every = 2});
  const Dictionary refusal{{"ANQP_STATUS", 5}, {"CHANNEL", 6}, {"CHANNEL_FLAGS", 0}, {"BSSID", "2:0:0:0:0:a"}};
  EXPECT_EQ(decodeWhilePending(twoResults), (Delivered{kM11UnknownErr, Array{refusal}}));
}

}  // namespace
}  // namespace wlanctl
