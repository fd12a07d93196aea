/*
 * Checks two rules that need no radio and no timer: when a Tandem would run in retro mode, and
 * which service stands in the way of another. Both work on plain values, so many cases sit in
 * tables of rows. The conflict search gets the time as an argument, which lets the tests stand on
 * either side of a limit.
 */
#include <gmock/gmock.h>

#include "peerlinkdCore/FennelTraffic/Conflicts.h"
#include "peerlinkdCore/FennelTraffic/RetroModeRules.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty;

constexpr WiFiAddress peerA{{2, 0, 0, 0, 0, 1}}, peerB{{2, 0, 0, 0, 0, 2}};

TEST(RetroModeRules, DependOnTheChannelsAndOnWhatBothRadiosCanDo) {
  // Channel 0 equals `ChannelInformation::none`, a device without a network. A flag left out of a
  // row is false.
  const auto on = [](std::uint32_t channel) { return ChannelInformation{channel}; };
  const auto on6GHz = [](std::uint32_t channel) { return ChannelInformation{channel, ChannelFlag::band6GHz}; };
  constexpr bool dualBand = true, singleBand = false, proxy = true;
  // The roles are not symmetric. A responder on 6 GHz with an initiator on channel 36 is retro,
  // the reverse is not. With the other side on DFS channel 52 and the proxy on both, a responder
  // without a network is free to follow only with dual band, while such an initiator needs none.
  const struct {
    RetroModeSide responder, initiator;
    bool isRetro;
  } rows[] = {
      {{on(36)}, {on(36)}, false},
      {{on(36)}, {on(149)}, true},
      {{on(36)}, {on(0)}, false},
      {{on(6), singleBand}, {on(6), dualBand}, true},
      {{on(6), dualBand}, {on(6), singleBand}, false},
      {{on(36)}, {on(6), dualBand}, false},
      {{on(36)}, {on(6), singleBand}, true},
      {{on6GHz(37)}, {on(36)}, true},
      {{on(36)}, {on6GHz(37)}, false},
      {{on6GHz(1), singleBand}, {on6GHz(5), singleBand}, false},
      {{on(52)}, {on(52)}, false},
      {{on(52), dualBand, proxy}, {on(6), dualBand, proxy}, false},
      {{on(52), dualBand}, {on(6), dualBand, proxy}, true},
      {{on(52), dualBand, proxy}, {on(6), dualBand}, true},
      {{on(52), dualBand, proxy}, {on(0), singleBand, proxy}, false},
      {{on(0), dualBand, proxy}, {on(52), singleBand, proxy}, false},
      {{on(0), singleBand, proxy}, {on(52), dualBand, proxy}, true},
      {{on(36), dualBand, proxy}, {on(52), dualBand, proxy}, true},
  };
  for (const auto& row : rows) {
    EXPECT_EQ(wouldRunRetro(row.responder, row.initiator), row.isRetro) << "row " << &row - rows;
  }
  // The exact value is pinned because both devices must compute the same hash: name, initiator,
  // responder, cut to the first bytes of the digest.
  EXPECT_EQ(ssidHash("Attic", peerA, peerB).description(), "d3:e9:1d:14:66:ab");
}

class Conflicts : public testing::Test {
 protected:
  static RegistrationTable::Entry entry(const char* service, std::optional<TimePoint> agedOutTime = {}) {
    return {.configuration = {service, peerA.macAddressObject()}, .agedOutTime = agedOutTime};
  }

  ConflictSearch search(const std::string& service, std::optional<WiFiAddress> peer, TimeInterval time = {}) const {
    return findConflictingService({reservations, initiator, responder}, service, peer, TimePoint{} + time);
  }

  std::vector<RegistrationKey> reservations;
  RegistrationTable initiator, responder;
};

TEST_F(Conflicts, OnlyLowLatencyServicesExcludeEachOther) {
  // `Vidcast` may run with a second peer, but `Tandem` and `RemoteCamera` conflict with themselves
  // once another peer is named.
  const struct {
    const char *existing, *wanted;
    std::optional<WiFiAddress> peer;
    bool isConflict;
  } rows[] = {
      {"Vidcast", "Vidcast", peerB, false},  {"Vidcast", "Tandem", peerA, true},
      {"Vidcast", "RemoteCamera", {}, true}, {"Tandem", "Tandem", peerA, false},
      {"Tandem", "Tandem", peerB, true},     {"Tandem", "Tandem", {}, false},
      {"Tandem", "Deskspan", peerB, false},  {"RemoteCamera", "RemoteCamera", peerB, true},
      {"Deskspan", "Tandem", peerB, false},
  };
  for (const auto& row : rows) {
    for (auto* side : {&initiator, &responder}) {
      side->put(entry(row.existing));
      EXPECT_EQ(search(row.wanted, row.peer).conflict.has_value(), row.isConflict) << "row " << &row - rows;
      *side = {};
    }
  }
  reservations = {{.service = "Deskspan"}, {.service = "Tandem"}};
  EXPECT_FALSE(search("Tandem", peerB).conflict);
  EXPECT_EQ(search("Vidcast", peerB).conflict.value().description, "reservation for Tandem");
}

TEST_F(Conflicts, AParkedRegistrationKeepsItsPlaceForAWhile) {
  responder.put(entry("Vidcast", TimePoint{}));
  EXPECT_EQ(search("Tandem", peerB, 19'900ms).conflict.value().description,
            "responder (in recovery for 19.90 seconds) for Vidcast from 02:00:00:00:00:01");
  EXPECT_FALSE(search("Tandem", peerB, 20s).conflict);
  // A stale entry is listed only when it would have stood in the way. `Vidcast` tolerates itself,
  // so the parked one may still recover.
  EXPECT_THAT(search("Vidcast", peerB, 20s).staleResponders, IsEmpty());

  initiator.put(entry("RemoteCamera", TimePoint{}));
  EXPECT_EQ(search("Tandem", peerB, 299s).conflict.value().endsAt, TimePoint{} + 300s);
  // An initiator is kept for 300 seconds and a responder for 20, and reaching the limit exactly is
  // enough. The search only lists stale entries; removing them is up to the caller.
  const auto late = search("Tandem", peerB, 300s);
  EXPECT_FALSE(late.conflict);
  EXPECT_THAT(late.staleInitiators, ElementsAre(RegistrationKey{peerA, "RemoteCamera"}));
  EXPECT_THAT(late.staleResponders, ElementsAre(RegistrationKey{peerA, "Vidcast"}));
}

}  // namespace
}  // namespace peerlink
