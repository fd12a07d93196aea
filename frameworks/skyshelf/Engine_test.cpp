#include "frameworks/skyshelf/Engine.h"

#include <gmock/gmock.h>

#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Users.h"

namespace skyshelf {
namespace {

using namespace platform;
using testing::ElementsAre, testing::IsEmpty;
using wavekit::Security, wavekit::SSID;

RdNetworkProfile network(std::string_view name, Security security = Security::none) {
  return {.ssidData = copyOf(asBytes(name)), .security = security};
}

/// A client that notes what it is told. All clients of a test share the account, as the machines of one user do.
struct Client final : Callbacks {
  Client(const std::string& identifier, const SerialQueue& queue) : engine{*this, identifier, queue} {}

  bool addLocalNetwork(const SSID& ssid, const Dictionary&, Security) override { return note("+", ssid); }
  bool removeLocalNetwork(const SSID& ssid) override { return note("-", ssid); }
  bool hasCredential(const RdNetworkProfile& profile) override { return asText(profile.ssidData) == "mine"; }
  std::optional<RdNetworkProfile> cloudRecordToProfile(const Dictionary& record) override {
    return network(record["Name"].as<std::string>().value_or(""));
  }
  std::optional<Dictionary> profileToCloudRecord(const RdNetworkProfile& profile) override {
    return Dictionary{{"Name", asText(profile.ssidData)}, {"At", Date{0.5}}, {"Hidden", profile.isHidden}};
  }
  std::optional<std::vector<RdNetworkProfile>> copyLocalNetworks() override { return known; }
  void log(std::string_view) override { ++logged; }

  bool note(const char* change, const SSID& ssid) {
    if (isReady) changes.push_back(change + std::string{asText(ssid)});
    return isReady;
  }

  std::vector<RdNetworkProfile> known;
  std::vector<std::string> changes;
  bool isReady = true;
  int logged = 0;
  Engine engine;
};

struct EngineTest : testing::Test {
  EngineTest() {
    desk.engine.schedule();
    laptop.engine.schedule();
  }

  std::vector<std::string> changesAt(Client& client) {
    simulation.settle();
    return std::exchange(client.changes, {});
  }

  Simulation simulation;
  SerialQueue queue{"cloud"};
  Client desk{"desk", queue}, laptop{"laptop", queue};
};

TEST_F(EngineTest, EachChangeReachesTheOthersOnceAndIsNotEchoed) {
  auto attic = network("Attic");
  desk.engine.addNetworkToCloud(attic);
  EXPECT_THAT(changesAt(laptop), ElementsAre("+Attic"));
  desk.engine.addNetworkToCloud(attic);
  EXPECT_THAT(changesAt(laptop), IsEmpty());
  attic.isHidden = true;
  desk.engine.addNetworkToCloud(attic);
  EXPECT_THAT(changesAt(laptop), ElementsAre("+Attic"));
  EXPECT_THAT(changesAt(desk), IsEmpty());

  laptop.engine.removeNetworkFromCloud(attic.ssidData);
  EXPECT_THAT(changesAt(desk), ElementsAre("-Attic"));
  EXPECT_THAT(changesAt(laptop), IsEmpty());
  EXPECT_FALSE(desk.engine.copyCompleteKVS(StoreKind::current));

  Client newcomer{"newcomer", queue};
  newcomer.engine.schedule();
  EXPECT_THAT(changesAt(newcomer), IsEmpty());
}

TEST_F(EngineTest, AChangeWaitsForAClientThatIsAwayOrNotReady) {
  desk.engine.addNetworkToCloud(network("Attic"));
  EXPECT_THAT(changesAt(laptop), ElementsAre("+Attic"));
  laptop.engine.unschedule();
  EXPECT_FALSE(laptop.engine.isRunning());
  desk.engine.removeNetworkFromCloud(network("Attic").ssidData);
  desk.engine.addNetworkToCloud(network("Cellar"));
  EXPECT_THAT(changesAt(laptop), IsEmpty());

  Client restarted{"laptop", queue};
  restarted.isReady = false;
  restarted.engine.schedule();
  restarted.isReady = true;
  restarted.engine.schedule();
  EXPECT_THAT(changesAt(restarted), ElementsAre("-Attic", "+Cellar"));
}

TEST_F(EngineTest, AMergeFillsBothSidesButKeepsOtherUsersNetworksHere) {
  desk.engine.addNetworkToCloud(network("lost"));
  EXPECT_THAT(changesAt(laptop), ElementsAre("+lost"));
  laptop.known = {network("open"), network("mine", Security::wpa2Personal), network("theirs", Security::wpa2Personal)};
  for (const auto& [name, userID] :
       {std::pair{"own", currentUserID()}, {"shared", rootUserID}, {"a guest's", currentUserID() + 1}}) {
    laptop.known.push_back(network(name));
    laptop.known.back().userID = userID;
  }
  laptop.engine.mergeKnownNetworksToCloud();
  EXPECT_THAT(changesAt(laptop), ElementsAre("+lost"));
  EXPECT_THAT(changesAt(desk), ElementsAre("+mine", "+open", "+own", "+shared"));
}

TEST_F(EngineTest, ADamagedOrLostStoreRemovesNothing) {
  desk.engine.addNetworkToCloud(network("Attic"));
  EXPECT_THAT(changesAt(laptop), ElementsAre("+Attic"));
  for (const auto* text :
       {"{}", R"({"Attic": 1})", R"({"Attic": {}})",
        R"({"Attic": {"ModifiedAt": {"$date": "2026-01-01T00:00:00Z"}, "Record": 1}})",
        R"({"Attic": {"ModifiedAt": {"$date": "2026-01-01T00:00:00Z"}, "Record": {"Name": "B"}}})", "["}) {
    Files::current().replace(storeFile(), asBytes(text));
    EXPECT_THAT(changesAt(laptop), IsEmpty()) << text;
  }
  desk.engine.addNetworkToCloud(network("Cellar"));
  EXPECT_EQ(Files::current().read(storeFile()), copyOf(asBytes("[")));
  EXPECT_GT(desk.logged, 0);

  Files::current().remove(storeFile());
  EXPECT_THAT(changesAt(laptop), IsEmpty());
}

TEST_F(EngineTest, WhatAFullDiskHasRefusedIsSentOnceThereIsRoom) {
  desk.engine.addNetworkToCloud(network("Attic"));
  EXPECT_THAT(changesAt(laptop), ElementsAre("+Attic"));
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
  desk.engine.removeNetworkFromCloud(network("Attic").ssidData);
  desk.engine.addNetworkToCloud(network("Cellar"));
  desk.engine.mergeKnownNetworksToCloud();
  simulation.runFor(1min);
  EXPECT_THAT(changesAt(desk), IsEmpty()) << "a merge must not bring back what the user has removed";
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
  simulation.runFor(10s);
  EXPECT_THAT(changesAt(laptop), ElementsAre("-Attic", "+Cellar"));
}

TEST_F(EngineTest, AChangeThatWaitsForRoomOutlastsThoseOfOtherMachines) {
  laptop.engine.addNetworkToCloud(network("Attic"));
  EXPECT_THAT(changesAt(desk), ElementsAre("+Attic"));
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 1);
  auto attic = network("Attic");
  attic.isHidden = true;
  desk.engine.addNetworkToCloud(attic);
  EdgeFaults::current().setRate(EdgeFault::fileWriteFails, 0);
  laptop.engine.removeNetworkFromCloud(attic.ssidData);
  EXPECT_THAT(changesAt(desk), IsEmpty()) << "the cloud would have a network that this machine has forgotten";
  simulation.runFor(10s);
  EXPECT_THAT(changesAt(laptop), ElementsAre("+Attic"));
}

TEST_F(EngineTest, AFullStoreDropsItsStalestEntry) {
  Entries entries{{"stalest", {.modifiedAt = Date{1}}}};
  while (entries.size() < mostEntries) entries[std::to_string(entries.size())].modifiedAt = Date{2};
  writeEntries(storeFile(), entries);
  desk.engine.addNetworkToCloud(network("Attic"));
  entries = readEntries(storeFile());
  EXPECT_EQ(entries.size(), mostEntries);
  EXPECT_TRUE(entries.contains("Attic"));
  EXPECT_FALSE(entries.contains("stalest"));
}

}  // namespace
}  // namespace skyshelf
