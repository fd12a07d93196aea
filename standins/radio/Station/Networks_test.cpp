/*
 * Checks how simulated networks appear in scans, accept or refuse joins and report the end of a
 * link. The tests change the surroundings with the JSON that `radioctl` takes, then act as a
 * client of the radio library or of RadioPort and compare what both sides see. A network is
 * scanned first, and the record from that scan is what the join presents. Some tests keep such a
 * record while the network changes, to see how an outdated one is treated. Timers on simulated
 * queues interrupt calls that are still waiting.
 */
#include <gmock/gmock.h>

#include "platform/queue/Timer.h"
#include "platform/radioport/RadioPort.h"
#include "standins/radio/Server/Commands.h"
#include "testing/LibraryHandle.h"
#include "testing/MonitoredLibrary.h"

namespace standins::radio {
namespace {

using drvbus::Event;
using radioport::RadioPort;

/// Changes the surroundings as `radioctl` does, and looks at them through the radio library.
struct Surroundings : wlanctl::MonitoredLibrary {
  // Tests that call next() pick the event they wait for here.
  explicit Surroundings(Event monitored = Event::linkQualityChanged) : MonitoredLibrary{rawValue(monitored)} {}

  // `keys` is the inside of a JSON object without its braces. `"Channel": 6` becomes `{"SSID":
  // "A", "Channel": 6}`. It must not be empty, or a trailing comma would remain.
  CommandResult command(const std::string& keys, const std::string& ssid = "A") {
    return performCommand(radio, std::vector<std::string>{"network", R"({"SSID": ")" + ssid + "\", " + keys + "}"});
  }
  // An empty text means that the command succeeded. A later change to the same network names just
  // the settings that differ; the others, such as the channel, stay.
  void change(const std::string& keys, const std::string& ssid = "A") { EXPECT_EQ(command(keys, ssid).text, ""); }

  Array scanWith(Value parameters) {
    MorvaneValueRef results = nullptr;
    EXPECT_EQ(Morvane80211Scan(handle, &results, borrowedRef(parameters)), 0);
    // The library hands over a reference that the caller owns, and adoptRef() takes charge of it.
    return adoptRef(results).as<Array>().value();
  }
  /// Returns the scan result of the network with the changes.
  Dictionary scan(const std::string& keys, const std::string& ssid = "A") {
    change(keys, ssid);
    // Asking for the SSID by name also finds a hidden network. The result must not be empty, since
    // at(0) takes the first entry.
    return scanWith(Dictionary{{"SCAN_SSID_LIST", Array{ssid}}}).at(0).as<Dictionary>().value();
  }

  std::int32_t join(Value network, const char* password = nullptr) {
    return Morvane80211Associate(handle, borrowedRef(network), password);
  }

  /// Returns whether the link is down, and whether that was against the station's will.
  std::pair<bool, bool> lastLinkChange() {
    std::array<std::uint8_t, 32> record{};
    EXPECT_EQ(Morvane80211Get(handle, MORVANE80211_IOC_LINK_CHANGED_EVENT_DATA, 0, record.data(), record.size()), 0);
    // The two flags are the bytes at offsets 4 and 5 of the record.
    return {record[4], record[5]};
  }

  // This needs a running link, as value() throws without one.
  static radioport::JoinedNetwork joined() { return RadioPort::current().joinedNetwork().value(); }
  static bool hasAddress() { return net::Stack::current().interface("en0")->ipv4Address.has_value(); }
};

crypto::SecretBytes secret(std::string_view text) { return crypto::SecretBytes{asBytes(text)}; }

TEST(Networks, AnnounceTheirSecurityAndCheckThePassword) {
  // In the last column, kM11ParamErr also marks the networks that take no password: giving them
  // one is an error in itself, and their valid join passes none.
  const struct {
    std::string name;
    Security security;
    Value wpaSuites, rsnSuites;
    std::int32_t wrongPassword;
  } rows[] = {
      {"Open", Security::open, {}, {}, kM11ParamErr},
      {"OWE", Security::owe, {}, Array{18}, kM11ParamErr},
      {"WEP", Security::wep, {}, {}, kM11ChallengeFailureErr},
      {"WPA", Security::wpaPersonal, Array{2}, {}, kM11SupplicantTimeoutErr},
      {"WPA/WPA2", Security::wpaMixedPersonal, Array{2}, Array{2}, kM11SupplicantTimeoutErr},
      {"WPA2", Security::wpa2Personal, {}, Array{2}, kM11SupplicantTimeoutErr},
      {"WPA2/WPA3", Security::wpa3Transition, {}, Array{2, 8}, kM11UnspecifiedFailureErr},
      {"WPA3", Security::wpa3Personal, {}, Array{8}, kM11UnspecifiedFailureErr},
  };
  // The rows share one world, so the same network "A" changes its security from row to row.
  Surroundings world;
  Dictionary previous;
  for (const auto& [name, security, wpaSuites, rsnSuites, wrongPassword] : rows) {
    SCOPED_TRACE(name);
    const auto network = world.scan(R"("Channel": 6, "Password": "thirteen long", "Security": ")" + name + '"');
    EXPECT_EQ(network["WEP"] == true, security == Security::wep);
    EXPECT_EQ(network["WPA_IE"]["IE_KEY_WPA_AUTHSELS"], wpaSuites);
    EXPECT_EQ(network["RSN_IE"]["IE_KEY_RSN_AUTHSELS"], rsnSuites);
    // The wrong password has 13 characters like the right one. WEP accepts just 5 or 13, so the
    // refusal is due to the content and not the length.
    EXPECT_EQ(world.join(network, "thirteen lung"), wrongPassword);
    EXPECT_EQ(world.join(network, wrongPassword != kM11ParamErr ? "thirteen long" : nullptr), 0);
    EXPECT_EQ(world.joined().security, security);
    EXPECT_TRUE(world.hasAddress());
    // The record is kept for the check after the loop, when the network has moved on to WPA3.
    if (security == Security::wpa2Personal) previous = network;
  }
  // The old record asks for WPA2, which the network no longer offers. The correct password doesn't
  // help.
  EXPECT_EQ(world.join(previous, "thirteen long"), kM11InvalidAKMPErr);
  EXPECT_EQ(world.join(world.scan(R"("DeniesAssociation": true)"), "thirteen long"), kM11AssociationDeniedErr);
}

TEST(Networks, AreJoinedAtTheStrongestAccessPointThatFits) {
  Surroundings world;
  // The id becomes the last byte of the BSSID, by which the checks below tell the access points
  // apart.
  const auto add = [&](std::uint8_t id, std::int8_t signal, Security security) {
    world.radio.putNetwork({.ssid = "A",
                            .bssid{2, 0, 0, 0, 0, id},
                            .channel = 6,
                            .password = "password",
                            .signalStrength = signal,
                            .security = security});
  };
  add(1, -50, Security::wpa2Personal);
  // The record is taken while there is one access point, and this also weakens that one from -50
  // to -80. It fixes WPA2 as the security to join with.
  const auto network = world.scan(R"("RSSI": -80)");
  add(2, -40, Security::wpa2Personal);
  add(3, -60, Security::wpa2Personal);
  add(4, -30, Security::wpa3Personal);
  EXPECT_EQ(world.join(network, "password"), 0);
  // Access point 4 is stronger at -30 but uses WPA3, so the record leaves 1, 2 and 3 to choose
  // from, and 2 wins with -40.
  EXPECT_EQ(world.radio.network()->bssid[5], 2);
  // A join by name brings no record that fixes the security, so access point 4 is now eligible and
  // wins.
  EXPECT_EQ(world.radio.join("A", "password"), 0);
  EXPECT_EQ(world.radio.network()->bssid[5], 4);
}

TEST(Networks, GiveNoAddressesBefore8021X) {
  Surroundings world{Event::interfaceStateChanged};
  auto& port = RadioPort::current();
  world.change(R"("Channel": 6, "Accounts": [{"User": "ada", "Password": "secret"}, {"Identity": "card"}])");
  EXPECT_EQ(port.authenticate({"ada", secret("secret")}), errors::notConnected);

  for (const std::string name : {"DynamicWEP", "WPAEnterprise", "WPA2Enterprise", "WPA3Enterprise"}) {
    SCOPED_TRACE(name);
    auto network = world.scan(R"("Security": ")" + name + '"');
    // Dynamic WEP looks like plain WEP in a scan, so a password is tried as a static key and
    // fails. With the WEP mark gone and the capabilities reset, the record can be joined without a
    // password.
    if (network["WEP"] == true) {
      EXPECT_EQ(world.join(network, "guess"), kM11ChallengeFailureErr);
      network.remove("WEP");
      network.set("CAPABILITIES", 1);
    }
    for (const radioport::EAPCredentials& valid :
         {radioport::EAPCredentials{"ada", secret("secret")}, {.identity = secret("card")}}) {
      // Joining anew for both credentials clears the authentication of the previous round;
      // otherwise the check for isAuthenticated below would fail in the second one.
      ASSERT_EQ(world.join(network), 0);
      EXPECT_EQ(port.authenticate({}), errors::accessDenied);
      EXPECT_EQ(port.authenticate({"ada", secret("guess"), secret("forged")}), errors::accessDenied);
      // Neither the join nor the refused attempts may leave an event. The one that next() finds
      // further down therefore belongs to the successful authentication.
      EXPECT_FALSE(world.joined().isAuthenticated || world.hasAddress() || world.next());
      EXPECT_EQ(port.authenticate(valid), 0);
      EXPECT_TRUE(world.joined().isAuthenticated && world.hasAddress() && world.next());
    }
  }
}

TEST(Networks, HandOutTheirPasswordOnceThroughWPS) {
  Surroundings world;
  auto& port = RadioPort::current();
  auto network = world.scan(R"("Channel": 6, "Password": "password", "WPS": "PushButton")");
  EXPECT_EQ(network["WPS_BEACON_IE"]["IE_KEY_WPS_SEL_REG"], true);
  EXPECT_EQ(network["WPS_BEACON_IE"]["IE_KEY_WPS_DEV_PW_ID"], 4);
  EXPECT_EQ(port.enroll("").status, errors::notConnected);
  // This key turns the join into one for enrollment, which succeeds without the password but
  // yields no address.
  network.set("WPS_ASSOCIATE", true);
  ASSERT_EQ(world.join(network), 0);
  EXPECT_FALSE(world.hasAddress());
  EXPECT_EQ(asText(port.enroll("").password.bytes()), "password");
  // Handing out the password ends the link, so the station has to join again with what it has
  // learned.
  EXPECT_FALSE(world.radio.network());
  // The offer is used up: the network no longer announces WPS, and the next join for enrollment is
  // denied even though the record still carries the offer.
  EXPECT_FALSE(world.scan(R"("RSSI": -50)").contains("WPS_BEACON_IE"));
  EXPECT_EQ(world.join(network), kM11AssociationDeniedErr);

  EXPECT_EQ(world.scan(R"("WPS": "PIN")")["WPS_BEACON_IE"]["IE_KEY_WPS_DEV_PW_ID"], 0);
  ASSERT_EQ(world.join(network), 0);
  // With the PIN method, enrollment stays busy until the network has been given a PIN. After that,
  // a missing or a different PIN is refused.
  EXPECT_EQ(port.enroll("").status, errors::busy);
  world.change(R"("WPSPIN": "12345670")");
  EXPECT_EQ(port.enroll("").status, errors::accessDenied);
  EXPECT_EQ(port.enroll("76543210").status, errors::accessDenied);
  EXPECT_EQ(asText(port.enroll("12345670").password.bytes()), "password");
}

TEST(Networks, NameTheirPasspointOperators) {
  Surroundings world{Event::gasDone};
  const auto network = world.scan(R"("Channel": 36, "Security": "WPA2Enterprise",
      "Passpoint": {"Domains": ["a.example", "b.example"], "Realms": ["c.example"], "Consortia": ["5a03ba0000"]})");
  EXPECT_TRUE(network.contains("HOTSPOT20_IE") && network.contains("11U_INTERWORKING_IE"));

  // The three numbers in the query ask for the three lists that are checked below.
  Value query = Dictionary{{"GAS_PROTOCOL", 0}, {"GAS_QUERY", Array{261, 263, 268}}, {"GAS_NETWORKS", Array{network}}};
  ASSERT_EQ(Morvane80211GasRequest(world.handle, borrowedRef(query)), 0);
  const auto answer = world.next().value().object.as<Array>().value().at(0);
  EXPECT_EQ(answer["ANQP_DOMAIN_NAME_LIST"], (Array{"a.example", "b.example"}));
  EXPECT_EQ(answer["ANQP_NAI_REALM_LIST"].as<Array>().value().at(0)["ANQP_NAI_REALM_NAME"], "c.example");
  // The identifier went in with lowercase digits and comes back in uppercase.
  EXPECT_EQ(answer["ANQP_ROAMING_CONSORTIUM_OI_LIST"], Array{"5A03BA0000"});

  ASSERT_EQ(Morvane80211GasRequest(world.handle, borrowedRef(query)), 0);
  // The radio disappears while the second query is under way. The client must still get an event,
  // here with a timeout, and not wait for ever.
  world.radio.unplug();
  EXPECT_EQ(world.next().value().status, kM11TimeoutErr);
}

TEST(Networks, ShowThatTheyAreOldOrUnconfigured) {
  Surroundings world;
  EXPECT_EQ(world.scan(R"("Channel": 1, "Unconfigured": "BaseStation")")["MORVANE_IE"]["MORVANE_IE_UNCONFIGURED"],
            true);
  // An accessory announces its state in a different element from that of a base station.
  EXPECT_EQ(world.scan(R"("Unconfigured": "Accessory")")["MORVANE_DEVICE_IE"]["MORVANE_DEVICE_IE_FEATURE_UNCONFIGURED"],
            true);

  const auto network = world.scan(R"("Only11b": true, "Hidden": true)");
  // The rate of 5.5 Mbit/s shows up as 5, as the list holds whole megabits.
  EXPECT_EQ(network["RATES"], (Array{1, 2, 5, 11}));
  EXPECT_FALSE(network.contains("HT_CAPS_IE"));
  ASSERT_EQ(world.join(network), 0);
  EXPECT_TRUE(world.joined().hasOnly11bRates && world.joined().isHidden);
}

TEST(Networks, GiveTheirHiddenNameOnlyToAProbe) {
  Surroundings world;
  world.change(R"("Channel": 6, "Hidden": true)");
  // Both scans name the same SSID and differ just in their type. A passive scan sends no probe, so
  // the hidden network doesn't reveal that it is "A".
  constexpr int active = 1, passive = 2;
  EXPECT_EQ(world.scanWith(Dictionary{{"SCAN_SSID_LIST", Array{"A"}}, {"SCAN_TYPE", active}}).size(), 1U);
  EXPECT_EQ(world.scanWith(Dictionary{{"SCAN_SSID_LIST", Array{"A"}}, {"SCAN_TYPE", passive}}).size(), 0U);
}

TEST(Networks, AnnounceThoseOfTheirDeviceOnOtherBands) {
  Surroundings world;
  // This network belongs to a different device, so it must not turn up among the neighbors of "A".
  world.change(R"("Channel": 6, "Device": "other")", "C");
  const auto high = world.scan(R"("6GHz": true, "Channel": 5, "Device": "router")", "B");
  EXPECT_EQ(high["CHANNEL_FLAGS"], 0x2002);

  const auto elements = world.scan(R"("Channel": 5, "Device": "router")")["IE"].as<ByteString>().value();
  Value parsed = Dictionary{};
  ASSERT_EQ(Morvane80211ParseRNRIE(elements.data(), elements.size(), borrowedRef(parsed)), 0);
  const auto neighbors = parsed["RNR_IE"]["NEIGHBOR_AP_INFO_LIST"].as<Array>().value();
  // "B" is the one neighbor, since it shares the device "router"; "C" would make it two.
  ASSERT_EQ(neighbors.size(), 1U);
  EXPECT_EQ(neighbors[0]["CHANNEL_FLAGS"], 0x2002);
  const auto entry = neighbors[0]["TBTT_INFO_SET"].as<Array>().value().at(0);
  EXPECT_EQ(entry["BSSID"], high["BSSID"]);
  // A short SSID is the CRC-32 of the name, here of "B".
  EXPECT_EQ(entry["SHORT_SSID"], 0x4AD0CF31);
  EXPECT_EQ(entry["COLOCATED_AP"], true);

  // Channel 5 exists in both bands, and "A" and "B" both use that number. The flags must restrict
  // the scan to "A".
  const Dictionary lowBand{{"CHANNEL", 5}, {"CHANNEL_FLAGS", 0xA}};
  EXPECT_EQ(world.scanWith(Dictionary{{"SCAN_CHANNELS", Array{lowBand}}}).size(), 1U);
  EXPECT_EQ(world.join(high), 0);
}

TEST(Networks, ReportChangesOfTheLinkAndWhyItEnded) {
  Surroundings world;
  // The join succeeds although DHCP fails: the link is up, the address is missing and the message
  // tells why.
  const auto network = world.scan(R"("Channel": 6, "DHCP": false, "DHCPMessage": "No addresses left")");
  ASSERT_EQ(world.join(network), 0);
  EXPECT_EQ(world.lastLinkChange(), std::pair(false, false));
  EXPECT_FALSE(world.hasAddress());
  EXPECT_EQ(world.joined().dhcpMessage, "No addresses left");
  // Turning DHCP on serves the link that is already up, without a new join. It doesn't count as a
  // change of link quality, so no event follows.
  world.change(R"("DHCP": true)");
  EXPECT_TRUE(world.hasAddress());
  EXPECT_FALSE(world.next());

  // Both values change in one command, and the first event already has to carry the two of them.
  world.change(R"("RSSI": -80, "Rate": 12)");
  const auto quality = world.next().value().object;
  EXPECT_EQ(quality["RSSI"], -80);
  EXPECT_EQ(quality["TXRATE"], 12);

  Morvane80211Disassociate(world.handle);
  EXPECT_EQ(world.lastLinkChange(), std::pair(true, false));
  ASSERT_EQ(world.join(network), 0);
  // Removing the joined network takes the link down against the station's will, unlike the request
  // to disassociate above.
  world.radio.removeNetwork(world.radio.network()->bssid);
  EXPECT_EQ(world.lastLinkChange(), std::pair(true, true));
}

TEST(Networks, AreNeverJoinedAfterAnInterruption) {
  Surroundings world;
  // The association has to outlast the second after which the timer strikes, or there would be no
  // running join to interrupt.
  const auto network = world.scan(R"("Channel": 6, "AssociationTime": 3000)");
  const std::function<void()> interruptions[] = {[&] { Morvane80211Disassociate(world.handle); },
                                                 [&] { world.radio.setPower(false); }};
  for (const auto& interrupt : interruptions) {
    const auto began = now();
    // The interval of never() makes the timer strike once.
    const Timer timer{1s, SerialQueue{"interruption"}, TimeInterval::never(), interrupt};
    EXPECT_EQ(world.join(network), kM11TimeoutErr);
    // The interrupted join has to return about when the timer strikes, and not after the full
    // association time.
    EXPECT_LT(now() - began, TimeInterval{1100ms});
    world.radio.setPower(true);
    // The wait goes on past the time at which the join would have ended, so a job left over from
    // it would show up as a network.
    EXPECT_FALSE(world.simulation.runUntil([&] { return world.radio.network().has_value(); }, 5s));
  }
  EXPECT_EQ(world.join(network), 0);
}

TEST(Scans, EndAtOnceWhenTheRadioGoesOff) {
  Surroundings world;
  // Unplugging comes last, since the loop turns the power back on but never plugs the radio in
  // again.
  const std::pair<std::function<void()>, int> interruptions[] = {
      {[&] { world.radio.setPower(false); }, errors::poweredOff}, {[&] { world.radio.unplug(); }, kernel::noDevice}};
  for (const auto& [interrupt, status] : interruptions) {
    world.radio.setPower(true);
    const auto began = now();
    const Timer timer{100ms, SerialQueue{"interruption"}, interrupt};
    MorvaneValueRef results = nullptr;
    EXPECT_EQ(Morvane80211Scan(world.handle, &results, nullptr), status);
    // The scan began 100 ms before the interruption, which leaves it another 100 ms to return.
    EXPECT_LT(now() - began, TimeInterval{200ms});
  }
}

TEST(Scans, KeepTheirResultsWhenAnotherHandleScans) {
  Surroundings world;
  for (const std::string ssid : {"A", "B", "C"}) world.change(R"("Channel": 6)", ssid);
  struct Other {
    // The second process is a client of its own, so its scans differ from the outer one by client
    // and not just by handle.
    Process program{Machine::current(), {"/bin/other"}};
    int scans = 0;
  } other;
  // The lambda captures nothing, as the library takes a plain function pointer; its state comes in
  // through `context`.
  const auto scanElsewhere = [](std::int32_t, Morvane80211Ref, MorvaneValueRef, void* context) {
    auto& [program, scans] = *static_cast<Other*>(context);
    const auto scan = [] {
      const wlanctl::LibraryHandle handle{"en0"};
      MorvaneValueRef results = nullptr;
      EXPECT_EQ(Morvane80211Scan(handle, &results, nullptr), 0);
      EXPECT_EQ(adoptRef(results).as<Array>().value().size(), 3U);
    };
    // The scan runs twice: first through a new handle in this process, then in the other process.
    // Both happen while the outer scan still has results to fetch.
    scan();
    program.run(scan);
    ++scans;
  };
  Value parameters = Dictionary{{"SCAN_CHANNELS", Array{Dictionary{{"CHANNEL", 6}, {"CHANNEL_FLAGS", 0xA}}}}};
  EXPECT_EQ(Morvane80211ScanDynamic(world.handle, borrowedRef(parameters), scanElsewhere, &other), 0);
  // If a nested scan replaced the list of the outer one, the callbacks would stop before the third
  // network.
  EXPECT_EQ(other.scans, 3) << "one for each result";
}

TEST(Networks, ComeBackAfterAHoldOnlyIfTheyWereAuthenticated) {
  Surroundings world{Event::interfaceStateChanged};
  auto& port = RadioPort::current();
  const auto network = world.scan(R"("Channel": 6, "Security": "WPA2Enterprise", "Accounts": [{"Identity": "card"}])");
  for (const bool authenticates : {false, true}) {
    ASSERT_EQ(world.join(network), 0);
    if (authenticates) port.authenticate({.identity = secret("card")});
    // This takes the event that a successful authentication leaves, so that the next one belongs
    // to the hold.
    world.next();
    port.holdStationOff(true);
    EXPECT_TRUE(world.next() && port.isStationHeld());
    // Leaving during the hold doesn't prevent the return: the authenticated network has its
    // address back after the release.
    port.leave();
    port.holdStationOff(false);
    EXPECT_TRUE(world.next() && !port.isStationHeld());
    EXPECT_EQ(world.hasAddress(), authenticates);
  }
}

TEST(Networks, RefuseSettingsThatNoAccessPointCouldHave) {
  Surroundings world;
  // The complaint is a part of the expected message. The values miss the rules narrowly: "seven.."
  // has 7 characters where 8 are needed, and "5a0" has an odd number of digits.
  for (const auto& [keys, complaint] : std::initializer_list<std::pair<std::string, std::string>>{
           {R"("Security": "WPA4")", "WPA2Enterprise or WPA3Enterprise"},
           {R"("Security": "WPA3")", "Password: expected a password"},
           {R"("Password": "seven..")", "Password: expected a password of 8 to 63 characters"},
           {R"("Security": "WEP", "Password": "four")", "5 or 13 characters"},
           {R"("6GHz": true)", "one of the channels 5, 21"},
           {R"("Passpoint": {"Consortia": ["5a0"]})", "hexadecimal digits"},
           {R"("Accounts": [{"User": "ada"}])", "Accounts[0].Password"}}) {
    EXPECT_THAT(world.command(R"("Channel": 6, )" + keys).text, testing::HasSubstr(complaint));
  }
  // A refused command must not leave a half-configured network behind.
  EXPECT_TRUE(world.radio.networks().empty());
}

}  // namespace
}  // namespace standins::radio
