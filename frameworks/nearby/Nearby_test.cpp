/*
 * Tests hotspot browsing, hotspot enabling and password sharing against a scripted neighbourhood.
 * Each test rewrites the script file and lets simulated time pass, so that timers and file watches
 * run before the results are checked.
 */
#include <gmock/gmock.h>

#include "frameworks/nearby/PasswordSharingService.h"
#include "frameworks/nearby/RemoteHotspotSession.h"
#include "frameworks/nearby/Script.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Simulation.h"

namespace nearby {
namespace {

using namespace platform;
using testing::ElementsAre;

struct NearbyTest : testing::Test {
  // Replaces the whole file, so anything a test leaves out of the new text is gone. The two
  // seconds exceed the longest delay of the tested classes, the 1 s that consent takes.
  void script(std::string_view text) {
    Files::current().replace(Script::path(), asBytes(text));
    simulation.runFor(2s);
  }

  Simulation simulation;
  SerialQueue queue{"client"};
};

TEST_F(NearbyTest, BrowsingReportsEachChangeUntilItStops) {
  std::vector<std::size_t> reports;
  RemoteHotspotSession session{queue, [&](const auto& devices) { reports.push_back(devices.size()); }};
  session.startBrowsing();
  simulation.runFor(1s);
  script(R"({"Phones": [{"Identifier": "a", "Name": "A"}]})");
  // The file changes but the list of phones does not, so no report may follow. The battery level
  // in the next script is part of the device, and its change brings the second 1.
  script(R"({"Phones": [{"Identifier": "a", "Name": "A"}], "PasswordSharing": true})");
  script(R"({"Phones": [{"Identifier": "a", "Name": "A", "Battery": 5}]})");
  EXPECT_THAT(reports, ElementsAre(0, 1, 1));

  session.stopBrowsing();
  script(R"({"Phones": [{"Identifier": "a", "Name": "A"}, {"Identifier": "b", "Name": "B"}]})");
  EXPECT_EQ(reports.size(), 3);
  // Stopping has cleared the remembered list, so browsing anew reports both phones, although the
  // file has not changed since.
  session.startBrowsing();
  simulation.runFor(1s);
  // One faulty phone makes the whole script count as empty, hence the final 0.
  script(R"({"Phones": [{"Name": "No identifier"}]})");
  EXPECT_THAT(reports, ElementsAre(0, 1, 1, 2, 0));
}

TEST_F(NearbyTest, APhoneAnswersRefusesOrStaysSilent) {
  script(R"({"Phones": [{"Identifier": "willing", "Name": "A", "Hotspot": {"SSID": "A", "Password": "p", "Channel": 6}},
                        {"Identifier": "refusing", "Name": "B"},
                        {"Identifier": "silent", "Name": "C", "Silent": true}]})");
  const RemoteHotspotSession session{queue, [](const auto&) {}};
  std::map<std::string, RemoteHotspotSession::EnableResult> results;
  for (const auto* phone : {"willing", "refusing", "silent", "absent"}) {
    session.enableRemoteHotspot(phone, [&results, phone](auto result) { results[phone] = std::move(result); });
  }
  // Answers take half a second, so after 100 s a missing entry for "silent" means that its
  // completion never ran, not that it is late.
  simulation.runFor(100s);

  const auto& hotspot = std::get<1>(results.at("willing")).value();
  EXPECT_EQ(std::tuple(hotspot.name, asText(hotspot.password.bytes()), hotspot.channel), std::tuple("A", "p", 6));
  EXPECT_EQ(std::get<0>(results.at("refusing")).value().code, errors::connectionRefused);
  EXPECT_EQ(std::get<0>(results.at("absent")).value().code, errors::hostUnreachable);
  EXPECT_FALSE(results.contains("silent"));
}

TEST_F(NearbyTest, OnlyTheAskedNetworksPasswordArrivesAndOnlyOnce) {
  std::vector<std::string> passwords;
  std::optional<PasswordSharingService> service;
  service.emplace("Attic", queue, [&](const auto& password) { passwords.emplace_back(asText(password.bytes())); });
  script(R"({"SharedPasswords": [{"SSID": "Cellar", "Password": "other"}]})");
  // This is the one password expected. The "Cellar" entry before it has the wrong name, and the
  // next script repeats "first" with only an unrelated key added.
  script(R"({"SharedPasswords": [{"SSID": "Attic", "Password": "first"}]})");
  script(R"({"SharedPasswords": [{"SSID": "Attic", "Password": "first"}], "Phones": []})");
  EXPECT_TRUE(PasswordSharingService::isAvailable());
  // The password is new, yet it must not arrive, because the same script switches sharing off.
  script(R"({"SharedPasswords": [{"SSID": "Attic", "Password": "second"}], "PasswordSharing": false})");
  EXPECT_FALSE(PasswordSharingService::isAvailable());

  service.reset();
  // Sharing is available again by default here, so only the destruction of the service keeps
  // "third" from arriving.
  script(R"({"SharedPasswords": [{"SSID": "Attic", "Password": "third"}]})");
  EXPECT_THAT(passwords, ElementsAre("first"));
}

}  // namespace
}  // namespace nearby
