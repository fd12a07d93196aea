#include <gmock/gmock.h>

#include "PeerFabric/ClientBridging/ServiceClassification.h"
#include "PeerFabric/ClientBridging/WiFiAwareConversions.h"
#include "PeerFabric/ClientBridging/WiFiAwareDataSessionStatistics.h"

namespace peerlink {
namespace {

using ClientSharing = hopkit::WiFiAwareInternetSharingConfiguration;
using Extension = NANAttribute::ServiceDescriptorExtension;
using hopkit::WiFiAwareFurtherServiceDiscovery, hopkit::WiFiAwareProtocolType;

constexpr WiFiAddress peer{{2, 0, 0, 0, 0, 7}};

struct RequesterPolicy final : InternetSharingAutomaticRequesterPolicy {
  void addProvider(const WiFiAddress&, const std::optional<NANPMK>&, const NANPeerServiceIdentifier&) override {}
  void removedProvider(const WiFiAddress&, const NANPeerServiceIdentifier&) override {}
  void reevaluatePolicy() override {}
  bool isInternetDatapathEstablished() const override { return false; }
};

TEST(ClientBridging, InternetSharingMustFitItsSideExactly) {
  const auto policy = std::make_shared<RequesterPolicy>();
  const struct {
    ClientSharing client;
    std::shared_ptr<RequesterPolicy> policy;
    std::optional<NANPublish::InternetSharingConfiguration> publish;
    std::optional<NANDatapath::InternetSharingConfiguration> datapath;
  } cases[] = {
      {ClientSharing::provideInternetToInitiators("eth0"), {}, NANPublish::InternetProvider{"eth0"}, {}},
      {ClientSharing::requestInternetFromResponder(), {}, {}, NANDatapath::InternetRequester{}},
      {{.automatic = true}, policy, NANPublish::AutomaticInternetRequester{policy}, {}},
      {{.automatic = true}},
      {{.automatic = true, .provider = true}, policy},
      {{.interfaceName = "eth0", .automatic = true}, policy},
      {{.interfaceName = "eth0"}},
  };
  for (const auto& [client, policy, publish, datapath] : cases) {
    EXPECT_TRUE(NANPublish::internetSharingFromClient(client, policy) == publish) << textOf(client);
    EXPECT_TRUE(NANDatapath::internetSharingFromClient(client, nullptr) == datapath) << textOf(client);
  }
}

TEST(ClientBridging, DatapathInformationKeepsWhatIsValid) {
  using Info = hopkit::WiFiAwarePublishDatapathServiceSpecificInfo;
  const auto received = [](const NANGenericServiceProtocol& sent) {
    return clientDatapathInfo(
        NANServiceInfo::fromGenericServiceProtocol(sent, NANGenericServiceProtocol::AttributeFilter::all));
  };
  const auto overTheAir = [&](const Info& info) { return received(attributesFromClient(info)); };
  EXPECT_EQ(overTheAir({WiFiAwareProtocolType::tcp, 80, "Host"}), (Info{WiFiAwareProtocolType::tcp, 80, "Host"}));
  EXPECT_EQ(overTheAir({WiFiAwareProtocolType{5}, 80, ""}), (Info{WiFiAwareProtocolType::udp, 80}));
  EXPECT_EQ(received({.port = 80}), std::nullopt);
}

TEST(ClientBridging, VendorDataStandsInForAMissingBlob) {
  const NANGenericServiceProtocol::VendorSpecific vendor{{}, {1, 2}};
  EXPECT_EQ(clientServiceInfo({.vendorAttribute = vendor})->blob, vendor.data);
  EXPECT_EQ(clientServiceInfo({.blob = ByteString{9}, .vendorAttribute = vendor})->blob, ByteString{9});
  EXPECT_EQ(clientServiceInfo({.port = 80, .vendorAttribute = NANCustomAttributes{}}), std::nullopt);
}

TEST(ClientBridging, ADiscoveryResultTakesItsInformationFromOneSource) {
  const auto named = [](const char* name) {
    return NANServiceInfo::fromGenericServiceProtocol({.instanceName = name},
                                                      NANGenericServiceProtocol::AttributeFilter::all);
  };
  const auto nameFrom = [&](const std::optional<Extension>& extension,
                            const std::optional<NANGenericServiceProtocol>& extra) {
    const auto info =
        clientDiscoveryResult({3, peer}, 4, "chat", {.serviceInfo = named("descriptor")}, extension, extra, -40)
            .serviceSpecificInfo;
    return info ? info->instanceName : "nothing";
  };
  EXPECT_EQ(nameFrom({}, {}), "descriptor");
  EXPECT_EQ(nameFrom(Extension{.serviceInfo = named("extension")}, {}), "extension");
  EXPECT_EQ(nameFrom(Extension{.serviceInfo = named("extension")}, {{.instanceName = "extra"}}), "extra");
  EXPECT_EQ(nameFrom(Extension{}, {}), "nothing");
}

TEST(ClientBridging, ADiscoveryResultTellsWhatTheServiceNeeds) {
  const auto needs = [](std::uint16_t bits) {
    Extension extension;
    extension.control.rawValue = bits;
    const auto result = clientDiscoveryResult({3, peer}, 4, "chat", {}, extension, {}, -40);
    return std::tuple{result.datapathSupported, result.datapathCipherSuite, result.fsdFunction};
  };
  EXPECT_EQ(needs(0x0047), std::tuple(true, 1, WiFiAwareFurtherServiceDiscovery::gas));
  EXPECT_EQ(needs(0x0001), std::tuple(false, 0, WiFiAwareFurtherServiceDiscovery::followUp));
  EXPECT_EQ(needs(0x0002), std::tuple(false, 0, WiFiAwareFurtherServiceDiscovery::none));
}

TEST(ClientBridging, StatisticsBecomeChangesThatAreNeverNegative) {
  using Report = hopkit::WiFiAwareDataSessionStatisticsReport;
  Report report{.infrastructureChannel = 36,
                .txCCAHistogram = {{.value = 5}, {.value = 1}, {.value = 8}},
                .csaCount = 10,
                .txErrorCount = 2};
  WiFiAwareDataSessionStatistics::subtract(
      report,
      {.infrastructureChannel = 6, .txCCAHistogram = {{.value = 2}, {.value = 4}}, .csaCount = 3, .txErrorCount = 9});
  EXPECT_EQ(report.csaCount, 7);
  EXPECT_EQ(report.txErrorCount, 0);
  EXPECT_EQ(report.infraScanCount, 0);
  EXPECT_EQ(report.infrastructureChannel, 36);
  EXPECT_EQ(report.txCCAHistogram, (Report::Histogram{{.value = 3}, {.value = 0}, {.value = 8}}));
}

TEST(ClientBridging, ClassifiesServicesByTheirExactNames) {
  EXPECT_EQ(serviceTypeForTrafficRegistration("Vidcast"), NANDatapath::ServiceType::lowLatency);
  EXPECT_EQ(serviceTypeForTrafficRegistration("vidcast"), NANDatapath::ServiceType::adaptive);
  EXPECT_TRUE(isAdaptiveOrVidcast("Vidcast") && isAdaptiveOrVidcast("Deskspan"));
  EXPECT_FALSE(isAdaptiveOrVidcast("Tandem") || isAdaptiveOrVidcast("RemoteCamera"));

  EXPECT_EQ(datapathServiceType({"_Braidnet"}), hopkit::WiFiAwareServiceType::lowLatency);
  EXPECT_EQ(datapathServiceType({"_braidnet", Layer3Protocol::udp}), hopkit::WiFiAwareServiceType::adaptive);

  using Option = FennelActionFrame::UnicastMasterIndicationOptions;
  EXPECT_EQ(PeerServiceEvent::fromOption(Option::legacyTandemStop, peer),
            (PeerServiceEvent{{"Tandem", peer.macAddressObject()}, false}));
  EXPECT_EQ(PeerServiceEvent::fromOption(Option::recoverVidcastStart, peer), std::nullopt);
}

}  // namespace
}  // namespace peerlink
