#include <gmock/gmock.h>

#include "frameworks/skyshelf/Store.h"
#include "platform/value/PropertyList.h"
#include "testing/AgentNode.h"
#include "testing/AwaitResult.h"
#include "testing/RadioHost.h"

namespace zevovaze {
namespace {

/// One user has two machines. The desk is the one under test.
struct CloudSyncTest : testing::Test {
  /// The machines of a simulation share no files, so this carries the account's store over from the laptop.
  void syncTo(AgentNode& node) {
    simulation.settle();
    const auto store = laptop.asUser([] { return Files::current().read(skyshelf::storeFile()).value(); });
    node.asUser([&] { Files::current().replace(skyshelf::storeFile(), store); });
    simulation.runFor(1s);
  }

  void addInCloud(RdNetworkProfile profile) {
    EXPECT_EQ(laptop.client.ask<&UIProxyRequests::addCloudWiFiProfile>(profile), std::nullopt);
    syncTo(desk);
  }

  void removeInCloud(std::string_view name) {
    laptop.client.ask<&UIProxyRequests::removeCloudWiFiProfile>(ssidOf(name));
    syncTo(desk);
  }

  const RdNetworkProfile* knownAtDesk(std::string_view name) {
    return RdFindNetworkProfile(deskWiFi.allNetworkProfiles(), ssidOf(name));
  }

  bool deskJoinsAtticWithSystemPassword() {
    const auto network = desk.client.find("Attic").network.value();
    return !awaitResult<Outcome>(simulation, [&](auto done) {
      deskWiFi.disassociate();
      deskWiFi.associate({.network = network, .authentication = authentication::System{}}, done);
    });
  }

  static std::optional<Password> userPassword(AgentNode& node) {
    return node.asUser([] { return wifiCredstore::findPassword(ssidOf("Attic")).secret; });
  }

  Simulation simulation;
  AgentNode laptop{simulation}, desk{simulation};
  Process deskTool{desk.machine, {"/usr/bin/tool"}};
  Process::Scope scope{deskTool};
  RdWiFiClient deskWiFi{SerialQueue{"tool"}, {}};
};

TEST_F(CloudSyncTest, ANetworkFollowsItsUserAndIsForgottenWithItsPasswords) {
  desk.changeSecrets([](auto& secrets) { return secrets.setPassword(ssidOf("Attic"), passwordOf(atticPassword)); });
  ASSERT_EQ(laptop.join(attic()), std::nullopt);
  simulation.runFor(2s);
  syncTo(desk);
  ASSERT_TRUE(knownAtDesk("Attic"));
  EXPECT_EQ(knownAtDesk("Attic")->security, Security::wpa2Personal);
  EXPECT_EQ(knownAtDesk("Attic")->addedBy, AddedBy::cloud);
  EXPECT_TRUE(deskJoinsAtticWithSystemPassword());
  const auto store = desk.asUser([] { return Files::current().read(skyshelf::storeFile()).value(); });
  EXPECT_THAT(std::string{asText(store)}, testing::Not(testing::HasSubstr(atticPassword)));

  removeInCloud("Attic");
  EXPECT_FALSE(knownAtDesk("Attic"));
  EXPECT_FALSE(userPassword(desk));
  EXPECT_FALSE(deskJoinsAtticWithSystemPassword());
}

TEST_F(CloudSyncTest, AKnownNetworkKeepsItsSecurityAndItsPasswordEvenIfTheDaemonWasAway) {
  ASSERT_EQ(desk.join(attic()), std::nullopt);
  desk.changeSecrets([](auto& secrets) { return secrets.setPassword(ssidOf("Attic"), std::nullopt); });

  addInCloud({.ssidData = ssidOf("Attic"), .security = Security::wep, .preferredAt = 1});
  EXPECT_EQ(knownAtDesk("Attic")->preferredAt, 1);
  EXPECT_EQ(knownAtDesk("Attic")->security, Security::wpa2Personal);

  // Without the daemon the agent knows no network, and would take the record for that of a new one.
  desk.radiantd().kill();
  addInCloud({.ssidData = ssidOf("Attic"), .security = Security::none, .preferredAt = 2});
  desk.startAgent();
  desk.startRadiantd();
  simulation.runFor(5s);
  ASSERT_TRUE(knownAtDesk("Attic"));
  EXPECT_EQ(knownAtDesk("Attic")->preferredAt, 2);
  EXPECT_EQ(knownAtDesk("Attic")->security, Security::wpa2Personal);
  EXPECT_TRUE(deskJoinsAtticWithSystemPassword());
}

TEST_F(CloudSyncTest, ANetworkThatTheCloudRemovesReturnsWithLessSecurityOnlyOnceTheUserHasJoinedThat) {
  const auto returnsAsOpen = [&] {
    simulation.runFor(2s);
    removeInCloud("Attic");
    EXPECT_FALSE(knownAtDesk("Attic"));
    desk.startAgent();
    addInCloud({.ssidData = ssidOf("Attic"), .security = Security::none});
    return knownAtDesk("Attic")->security == Security::none;
  };
  ASSERT_EQ(desk.join(attic()), std::nullopt);
  EXPECT_FALSE(returnsAsOpen());

  auto open = attic();
  open.password.clear();
  desk.radio().putNetwork(open);
  const auto join = desk.client.join({{.displayName = "Attic", .profile = RdNetworkProfile{ssidOf("Attic")}}});
  desk.presenter.awaitDialog<wavepanes::RdSecurityMismatchDialog>();
  desk.presenter.perform({.kind = wavepanes::Action::Kind::accept});
  ASSERT_EQ(desk.client.await(join), std::nullopt);
  EXPECT_TRUE(returnsAsOpen());
}

TEST_F(CloudSyncTest, ANetworkThatAnotherUserHasJoinedOutlivesItsRemovalFromTheCloud) {
  desk.startAgent(otherUser);
  auto other = desk.makeClient({.userID = otherUser, .userOfAgent = otherUser});
  const JoinConfiguration configuration{.credentials = {.password = passwordOf(atticPassword)}};
  const auto otherJoins = [&] { return other.await(other.join(other.find("Attic"), configuration)); };
  const auto outlivesItsRemoval = [&] {
    addInCloud({.ssidData = ssidOf("Attic"), .security = Security::wpa2Personal});
    removeInCloud("Attic");
    return knownAtDesk("Attic") && deskJoinsAtticWithSystemPassword();
  };
  ASSERT_EQ(otherJoins(), std::nullopt);
  EXPECT_TRUE(outlivesItsRemoval());
  ASSERT_EQ(desk.join(attic()), std::nullopt);
  EXPECT_TRUE(outlivesItsRemoval()) << "once both users have joined it";

  deskWiFi.forgetWiFiProfile(ssidOf("Attic"), ProfileEvent::user);
  ASSERT_EQ(desk.join(attic()), std::nullopt);
  ASSERT_EQ(otherJoins(), std::nullopt);
  EXPECT_TRUE(outlivesItsRemoval()) << "although the other has only used what this user had made known";
}

TEST_F(CloudSyncTest, AnOldPasswordOfTheUserDoesNotReplaceThatOfTheMachine) {
  ASSERT_EQ(desk.join(attic()), std::nullopt);
  simulation.runFor(2s);
  desk.changeSecrets([](auto& secrets) { return secrets.setPassword(ssidOf("Attic"), passwordOf("last year's")); });
  addInCloud({.ssidData = ssidOf("Attic"), .security = Security::wpa2Personal, .preferredAt = 1});
  EXPECT_EQ(knownAtDesk("Attic")->preferredAt, 1);
  EXPECT_TRUE(deskJoinsAtticWithSystemPassword());
}

TEST_F(CloudSyncTest, SynchronizingUploadsWhatWasKnownBeforeUnlessItsPasswordIsAnotherUsers) {
  deskWiFi.rememberWiFiProfile({.ssidData = ssidOf("Cafe")}, ProfileEvent::addedInCloud);
  for (const auto* name : {"Attic", "Office"}) {
    deskWiFi.rememberWiFiProfile({.ssidData = ssidOf(name), .security = Security::wpa2Personal},
                                 ProfileEvent::addedInCloud);
  }
  desk.changeSecrets([](auto& secrets) { return secrets.setPassword(ssidOf("Attic"), passwordOf(atticPassword)); });
  simulation.runFor(1s);
  const auto isStored = [&](const char* name) {
    return desk.asUser([&] { return skyshelf::readEntries(skyshelf::storeFile()).contains(name); });
  };
  EXPECT_FALSE(isStored("Cafe"));
  desk.client.ask<&UIProxyRequests::synchronizeCloudWiFiProfiles>();
  simulation.runFor(1s);
  EXPECT_TRUE(isStored("Cafe"));
  EXPECT_TRUE(isStored("Attic"));
  EXPECT_TRUE(knownAtDesk("Office"));
  EXPECT_FALSE(isStored("Office"));
}

TEST_F(CloudSyncTest, TheDumpHasTheCurrentStoreWithoutWhatAPropertyListCannotHold) {
  addInCloud({.ssidData = ssidOf("Cafe")});
  addInCloud({.ssidData = ssidOf("\x1B[2J")});
  SignalSource::send(Signal::user1, desk.radiantd());
  simulation.runFor(1s);
  desk.asUser([] {
    const auto folder = homeDirectory() / ".local/state/log";
    constexpr auto name = "morvanesys.wifi.syncable-networks.plist";
    ASSERT_THAT(Files::current().list(folder), testing::ElementsAre(name));
    const auto records = parsePropertyList(asText(*Files::current().read(folder / name))).value();
    EXPECT_EQ(records["Cafe"]["SSID_STR"], "Cafe");
    EXPECT_EQ(records.get<Dictionary>()->size(), 1);
  });
}

TEST_F(CloudSyncTest, ARadioWithoutWPA3DropsANetworkThatNeedsIt) {
  addInCloud({.ssidData = ssidOf("Loft"), .security = Security::wpa3Personal});
  addInCloud({.ssidData = ssidOf("Porch"), .security = Security::wpa3Transition});
  EXPECT_EQ(deskWiFi.allNetworkProfiles().size(), 2);

  standins::radio::RadioHost host{simulation, {.capabilities = {drvbus::Capability::rsn, drvbus::Capability::ccmp}}};
  AgentNode old{simulation, host.process.machine};
  syncTo(old);
  const auto known = old.administer([&] {
    const RdWiFiClient wifi{SerialQueue{"tool"}, {}};
    simulation.runFor(1s);
    return wifi.allNetworkProfiles();
  });
  EXPECT_THAT(known, testing::ElementsAre(testing::Field(&RdNetworkProfile::ssidData, ssidOf("Porch"))));
}

}  // namespace
}  // namespace zevovaze
