#include <gmock/gmock.h>

#include "peerlinkdCore/SonarOffload/SonarBrowser.h"
#include "peerlinkdCore/SonarOffload/SonarResolver.h"
#include "testing/SonarService.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty;

/// These tests give the adapters what no well-behaved peer sends.
struct SonarAdapters : testing::Test {
  struct Recorder : SonarClient::Delegate {
    void handleEvent(SonarClient::EventType type, const ByteString& key,
                     const std::optional<ByteString>& value) override {
      events.push_back(SonarService::eventText(type, DNSRecords::decode(key, value)));
    }
    std::vector<std::string> events;
  };

  static hopkit::WiFiAwareDiscoveryResult result(std::optional<std::string> name, const hopkit::WiFiMACAddress& peer,
                                                 std::optional<ByteString> txt = std::nullopt,
                                                 std::uint8_t publishID = 1) {
    return {.serviceSpecificInfo = {{.instanceName = std::move(name), .txtRecordData = std::move(txt)}},
            .publishID = publishID,
            .publisherAddress = peer};
  }
  std::vector<std::string> news() const { return std::exchange(recorder->events, {}); }

  platform::Simulation simulation;
  const std::shared_ptr<Recorder> recorder = std::make_shared<Recorder>();
  const SonarClient client{platform::msgport::Proxy<SonarClient::Delegate>{recorder}};
  const SonarInstance printer{"Laser"};
  const hopkit::WiFiMACAddress first{{2, 0, 0, 0, 0, 1}}, second{{2, 0, 0, 0, 0, 2}};
  SonarBrowser browser{printer.ptr.identifier, client};
  SonarResolver resolver{printer.ptr, client};
};

TEST_F(SonarAdapters, IgnoreNamesThatAreNoDNSLabels) {
  for (const auto& name : std::vector<std::optional<std::string>>{std::nullopt, "", std::string(64, 'x')}) {
    browser.subscribeReceivedDiscoveryResult(result(name, first));
    resolver.datapathConfirmed(first, {{.hostname = name}});
  }
  browser.removeAllInstances();
  resolver.datapathTerminated({});
  EXPECT_THAT(news(), IsEmpty());
}

TEST_F(SonarAdapters, LetAnInstanceBelongToThePeerThatWasHeardLast) {
  browser.subscribeReceivedDiscoveryResult(result("Laser", first));
  browser.subscribeReceivedDiscoveryResult(result("LASER", second));
  news();
  browser.subscribeLostDiscoveryResult(1, first);
  EXPECT_THAT(news(), IsEmpty());
  EXPECT_EQ(browser.discoveryResult(printer.ptr)->publisherAddress, second);

  // One publisher cannot pile up names.
  browser.subscribeReceivedDiscoveryResult(result("Inkjet", second));
  EXPECT_THAT(news(), ElementsAre(removed(SonarInstance{"LASER"}.ptr), added(SonarInstance{"Inkjet"}.ptr)));
  browser.receivedAssistedDiscoveryResult(result("Laser", second));
  EXPECT_THAT(news(), ElementsAre(removed(SonarInstance{"Inkjet"}.ptr), added(printer.ptr)));
}

TEST_F(SonarAdapters, KeepAnInstanceUntilItsLastPublisherIsLost) {
  const auto& text = printer.txt.userInfo;
  const DNSRecords::TXT other{printer.ptr, {0}};
  browser.subscribeReceivedDiscoveryResult(result("Laser", first, text));
  browser.subscribeReceivedDiscoveryResult(result("Laser", second, other.userInfo));
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt), removed(printer.txt), added(printer.ptr),
                                  added(other)));
  // The text of the publisher that was heard last counts.
  browser.receivedAssistedDiscoveryResult(result("Laser", first, ByteString{1, 'x'}));
  browser.receivedAssistedDiscoveryResult(result("Laser", first, text));
  EXPECT_THAT(news(), IsEmpty());
  browser.subscribeLostDiscoveryResult(1, second);
  EXPECT_THAT(news(), ElementsAre(removed(other), added(printer.txt)));
  browser.subscribeLostDiscoveryResult(1, first);
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), removed(printer.ptr)));
}

TEST_F(SonarAdapters, LeadFromAnUnreachableMachineToAnotherButNotToItsOwnFormerPublish) {
  browser.subscribeReceivedDiscoveryResult(result("Laser", second));
  for (const std::uint8_t publishID : {1, 2}) {
    browser.subscribeReceivedDiscoveryResult(result("Laser", first, {}, publishID));
  }
  browser.preferOthers(printer.ptr, first);
  EXPECT_EQ(browser.discoveryResult(printer.ptr)->publisherAddress, second);
  browser.preferOthers(printer.ptr, second);
  EXPECT_EQ(browser.discoveryResult(printer.ptr)->publishID, 2);
}

/// A machine's publishes are numbered anew when they are started again, and no loss is reported in between.
TEST_F(SonarAdapters, FollowPublishersThatHaveExchangedTheirInstances) {
  const SonarInstance inkjet{"Inkjet"};
  browser.subscribeReceivedDiscoveryResult(result("Laser", first, {}, 1));
  browser.subscribeReceivedDiscoveryResult(result("Inkjet", first, {}, 2));
  news();
  browser.receivedAssistedDiscoveryResult(result("Inkjet", first, {}, 1));
  browser.receivedAssistedDiscoveryResult(result("Laser", first, {}, 2));
  EXPECT_THAT(news(), ElementsAre(removed(printer.ptr), added(inkjet.ptr), added(printer.ptr)));
  browser.subscribeLostDiscoveryResult(1, first);
  EXPECT_THAT(news(), ElementsAre(removed(inkjet.ptr)));
}

TEST_F(SonarAdapters, HandOverALateTXTRecordAndTakeItBackWhenANewResultLacksIt) {
  browser.subscribeReceivedDiscoveryResult(result("Laser", first));
  browser.receivedAssistedDiscoveryResult(result("Laser", first, printer.txt.userInfo));
  EXPECT_THAT(news(), ElementsAre(added(printer.ptr), added(printer.txt)));
  browser.subscribeReceivedDiscoveryResult(result("Laser", second));
  EXPECT_THAT(news(), ElementsAre(removed(printer.txt), added(printer.ptr)));
}

TEST_F(SonarAdapters, MoveTheAddressRecordWithTheHostNameAndThePeersAddress) {
  const auto srv = [&](std::string host, std::uint16_t port) { return DNSRecords::SRV{printer.ptr, port, host}; };
  const DNSRecords::AAAA attic{"attic", {first.ipv6LinkLocalAddress}}, cellar{"cellar", attic.address};
  resolver.datapathConfirmed(first, {{.servicePort = 1, .hostname = "attic"}});
  news();
  resolver.datapathUpdatedServiceSpecificInfo({.servicePort = 2, .hostname = "attic"});
  EXPECT_THAT(news(), ElementsAre(removed(srv("attic", 1)), added(srv("attic", 2))));
  resolver.datapathUpdatedServiceSpecificInfo({.servicePort = 2, .hostname = "cellar"});
  EXPECT_THAT(news(), ElementsAre(removed(srv("attic", 2)), added(srv("cellar", 2)), removed(attic), added(cellar)));

  // A NAN peer may announce a link-local address that does not follow from its MAC address.
  resolver.datapathConfirmed({first.data, second.ipv6LinkLocalAddress}, {{.servicePort = 2, .hostname = "cellar"}});
  EXPECT_THAT(news(), testing::IsSupersetOf(
                          {removed(cellar), added(DNSRecords::AAAA{"cellar", {second.ipv6LinkLocalAddress}})}));
}

}  // namespace
}  // namespace peerlink
