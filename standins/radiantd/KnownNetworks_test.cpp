#include "platform/queue/EdgeFaults.h"
#include "platform/system/Directories.h"
#include "testing/RadiantdTest.h"

namespace standins::radiantd {
namespace {

TEST_F(Radiantd, ForgetsNoNetworkOfAUserForThoseOfWhoeverJoinsMore) {
  const struct {
    std::uint32_t atticsOwner;
    std::size_t sharedTraps;
    const char* forgotten;
  } rows[] = {{administrator, 0, "Trap 1"}, {rootUserID, 248, "Trap 249"}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.atticsOwner);
    Array profiles{Dictionary{{"ssidData", "Attic"}, {"security", 4}, {"userID", row.atticsOwner}}};
    while (profiles.size() < 500) {
      profiles.emplace_back(Dictionary{{"ssidData", fmt::format("Trap {}", profiles.size())},
                                       {"security", 4},
                                       {"joinedByUserAt", profiles.size()},
                                       {"userID", profiles.size() <= row.sharedTraps ? rootUserID : guest}});
    }
    administer([&] {
      const auto list = jsonText(Dictionary{{"profiles", std::move(profiles)}});
      Files::current().replace(stateDirectory() / "radiantd.known-networks.json", asBytes(list));
    });
    startDaemon();
    Program visitor{machine, guest}, accomplice{machine, guest + 1};
    for (const auto& [name, by] : {std::pair{"Trap 499", &accomplice}, {"Last trap", &visitor}}) {
      radio.putNetwork(accessPoint(name));
      ASSERT_EQ(join(name, withPassword(), by), 0);
    }
    const auto& known = user.wifi.allNetworkProfiles();
    EXPECT_EQ(RdFindNetworkProfile(known, nameOf(row.forgotten)), nullptr);
    EXPECT_NE(RdFindNetworkProfile(known, nameOf("Attic")), nullptr);
    EXPECT_EQ(known.back().userID, guest);
  }
}

TEST_F(Radiantd, KeepsKnownNetworksAndTheLinkAcrossARestart) {
  ASSERT_EQ(join("Attic"), 0);
  const auto profiles = user.wifi.allNetworkProfiles();
  daemon.reset();
  EXPECT_EQ(join("Attic"), errors::notConnected);
  EXPECT_EQ(interface(), RdInterface{});
  EXPECT_EQ(std::ranges::count(user.events, EventType::connectionLost), 1);
  startDaemon();
  EXPECT_EQ(joinedAfter(0s), "Attic");
  EXPECT_EQ(user.wifi.allNetworkProfiles(), profiles);
  EXPECT_THAT(notesAfter(0s), ElementsAre("add Attic"))
      << "the cloud must hear of the join also after its daemon's end";

  EXPECT_EQ(perform(user, &RdWiFiClient::forgetWiFiProfile, nameOf("Attic"), ProfileEvent::user), 0);
  EXPECT_EQ(perform(user, &RdWiFiClient::rememberWiFiProfile, profiles.at(0), ProfileEvent::addedInCloud), 0);
  EXPECT_EQ(join("Attic", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
  EXPECT_THAT(notesAfter(2s), IsEmpty());

  const RdNetworkProfile odd{.ssidData = {0xFF, 0}, .naiRealms = {"realm"}, .addedAt = 0.1, .payloadIdentifier = "id"};
  EXPECT_EQ(perform(user, &RdWiFiClient::rememberWiFiProfile, odd, ProfileEvent::addedInCloud), 0);
  startDaemon();
  EXPECT_EQ(user.wifi.allNetworkProfiles().at(1), odd);

  const auto restartWith = [&](std::string_view text) {
    administer([&] { Files::current().replace(stateDirectory() / "radiantd.known-networks.json", asBytes(text)); });
    startDaemon();
  };
  restartWith(R"({"profiles": [{"ssidData": "Old", "security": 4, "retired": true}, {"ssidData": "No security"}]})");
  EXPECT_THAT(user.wifi.allNetworkProfiles(), ElementsAre(RdNetworkProfile{nameOf("Old"), Security::wpa2Personal}));
  restartWith("damaged");
  EXPECT_THAT(user.wifi.allNetworkProfiles(), IsEmpty());
  EXPECT_EQ(join("Attic"), 0);
}

TEST_F(Radiantd, RunsWithAListThatItCanNeitherReadNorSetAsideAndNeverReplacesIt) {
  administer([&] {
    const auto list = stateDirectory() / "radiantd.known-networks.json";
    Files::current().replace(list, asBytes("damaged"));
    EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
    startDaemon();
    EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
    EXPECT_EQ(join("Attic"), 0);
    EXPECT_EQ(join("Attic", authentication::System{}), 0);
    EXPECT_EQ(Files::current().read(list), copyOf(asBytes("damaged")));
  });
}

TEST_F(Radiantd, StoresWhatAFullDiskHasRefusedOnceThereIsRoom) {
  const auto whileDiskIsFull = [&](const std::function<void()>& work) {
    administer([] { EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1); });
    work();
    simulation.runFor(15s);
    administer([] { EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0); });
    simulation.runFor(10s);
    startDaemon();
  };
  whileDiskIsFull([&] {
    EXPECT_EQ(join("Attic"), 0);
    EXPECT_EQ(join("Attic", authentication::System{}), 0) << "the user has given the password already";
  });
  EXPECT_EQ(join("Attic", authentication::System{}), 0);

  whileDiskIsFull([&] {
    EXPECT_EQ(perform(user, &RdWiFiClient::forgetWiFiProfile, nameOf("Attic"), ProfileEvent::user), errors::noSpace);
  });
  EXPECT_THAT(user.wifi.allNetworkProfiles(), IsEmpty());
  const RdNetworkProfile withoutPassword{.ssidData = nameOf("Attic"), .security = Security::wpa2Personal};
  perform(user, &RdWiFiClient::rememberWiFiProfile, withoutPassword, ProfileEvent::addedInCloud);
  EXPECT_EQ(join("Attic", authentication::System{}), rawValue(CredentialStatus::itemNotFound));
}

TEST_F(Radiantd, StoresChangesThatComeTogetherWithFewWritings) {
  auto& faults = EdgeFaults::current();
  faults.setRate(EdgeFault::fileWriteFails, 1);
  const Codes codes;
  for (int number = 0; number < 100; ++number) {
    const RdNetworkProfile profile{.ssidData = nameOf(fmt::format("Cafe {}", number))};
    user.ask(&RdWiFiClient::rememberWiFiProfile, profile, ProfileEvent::addedInCloud, codes.handler());
  }
  simulation.runFor(1s);
  EXPECT_THAT(*codes.all, testing::AllOf(testing::SizeIs(100), testing::Each(errors::noSpace)));
  EXPECT_LT(faults.count(EdgeFault::fileWriteFails), 20);
  faults.setRate(EdgeFault::fileWriteFails, 0);
  simulation.runFor(10s);
  startDaemon();
  EXPECT_THAT(user.wifi.allNetworkProfiles(), testing::SizeIs(100));
}

TEST_F(Radiantd, AsksForAPasswordWhoseKeyIsLostAndStoresItAgain) {
  ASSERT_EQ(join("Attic"), 0);
  administer([] { Files::current().remove(stateDirectory() / "keys/0/credentials"); });
  radio.setPower(false), radio.setPower(true);
  EXPECT_THAT(notesAfter(10s), Contains("join Attic"));
  EXPECT_EQ(join("Attic"), 0);
  EXPECT_EQ(join("Attic", authentication::System{}), 0);
}

}  // namespace
}  // namespace standins::radiantd
