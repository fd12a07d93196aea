/*
 * Exercises publish, subscribe and datapath configurations together with the helpers that
 * interpret their fields. Most tests start from the fixture's publish, change it through its
 * setters or settings, and compare the resulting information, indicator or control bits with
 * worked values. The table tests cover bit combinations and client numbers that no fixture is
 * needed for.
 */
#include <gtest/gtest.h>

#include "PeerFabric/NANService/NANDatapathConfiguration.h"
#include "PeerFabric/NANService/NANPublishConfiguration.h"
#include "PeerFabric/NANService/NANSubscribeConfiguration.h"
#include "platform/queue/Simulation.h"

namespace peerlink {
namespace {

using NANPublish::FurtherServiceDiscoveryFunction;

constexpr WiFiAddress subscriberData{{0x02, 0x11, 0x22, 0x33, 0x44, 0x55}};

class NANConfiguration : public ::testing::Test {
 protected:
  // Members are constructed in this order, so the simulation exists before `publish` draws its
  // random indicator and generates its keys.
  platform::Simulation simulation;
  NANServiceName chat = NANServiceName::validate("Chat").value();
  NANPublish::Configuration publish{{.instanceID = 12, .serviceName = chat}, {.instanceName = "TV"}};
};

TEST_F(NANConfiguration, EachPublishAndSubscribeHasKeysOfItsOwn) {
  const NANSubscribe::Configuration subscribe{.instanceID = 7, .serviceName = chat};
  // The two subscribes are given the same fields, so their generated keys are what makes them
  // unequal.
  EXPECT_NE(subscribe, (NANSubscribe::Configuration{.instanceID = 7, .serviceName = chat}));
  // Compares the keys alone, because the random indicator and the missing instance name could make
  // whole publishes differ even with equal keys.
  EXPECT_NE(publish.oweKeys(), (NANPublish::Configuration{{.instanceID = 12, .serviceName = chat}}.oweKeys()));
  EXPECT_EQ(textOf(subscribe), "Configuration 7");
}

TEST_F(NANConfiguration, APublishAdvertisesItsCurrentPublicKey) {
  // Builds the complete expected information, so the comparisons also show that the instance name
  // survives a change of keys.
  const auto advertising = [](const OWEKeys& keys) {
    return NANGenericServiceProtocol{.instanceName = "TV",
                                     .vendorAttribute = NANCustomAttributes{.publicKey = keys.publicKey()}};
  };
  EXPECT_EQ(publish.serviceSpecificInfo(), advertising(publish.oweKeys()));

  // The sum is an `int`; storing it in eight bits turns 256 back into 0, just as the indicator
  // wraps when it starts at 255.
  const std::uint8_t next = publish.serviceUpdateIndicator() + 1;
  const auto keys = OWEKeys::generate();
  publish.setOWEKeys(keys);
  EXPECT_EQ(publish.oweKeys(), keys);
  EXPECT_EQ(publish.serviceSpecificInfo(), advertising(keys));
  // Replacing the keys changes the information too, yet subscribers must see a single step.
  EXPECT_EQ(publish.serviceUpdateIndicator(), next);
}

TEST_F(NANConfiguration, EveryWriteOfTheInformationCountsOnceAndWrapsAround) {
  const auto first = publish.serviceUpdateIndicator();
  // 256 writes go once around the eight-bit range, so the wrap is crossed whatever the random
  // start. From 250, the sixth write gives 256 % 256 = 0.
  for (int writes = 1; writes <= 256; ++writes) {
    publish.setServiceSpecificInfo({});
    ASSERT_EQ(publish.serviceUpdateIndicator(), (first + writes) % 256);
  }
  // The constructor had put a public key into the information. It is gone now, because the setter
  // stores what it is given.
  EXPECT_TRUE(publish.serviceSpecificInfo().isEmpty());
}

TEST_F(NANConfiguration, AnAbandonedChangeLeavesNoTrace) {
  const auto before = publish;
  const auto failingChange = [](NANGenericServiceProtocol& info) {
    // The port is set before the throw, so there is a half-made change that must be lost with the
    // copy.
    info.port = 80;
    throwIncorrectType();
  };
  EXPECT_THROW(publish.modifyServiceSpecificInfo(failingChange), WiFiError);
  // Whole-object equality covers the indicator and the keys as well as the information.
  EXPECT_EQ(publish, before);
}

TEST_F(NANConfiguration, TheExtensionControlTellsWhatAPublishNeeds) {
  // 0x0200 for the update indicator plus 0x0004 for the datapath, which every publish of ours
  // sets.
  EXPECT_EQ(publish.serviceDescriptorExtensionControl().rawValue, 0x0204);
  publish.furtherServiceDiscoveryFunction = FurtherServiceDiscoveryFunction::followUp;
  // Follow-up adds 0x0001 alone.
  EXPECT_EQ(publish.serviceDescriptorExtensionControl().rawValue, 0x0205);
  publish.furtherServiceDiscoveryFunction = FurtherServiceDiscoveryFunction::gas;
  // One default entry is enough: the security bit depends on whether the list is empty, not on
  // what it holds.
  publish.datapathConfiguration.securityConfiguration.emplace_back();
  // 0x0200 + 0x0040 for security + 0x0004 + 0x0003 for further discovery with GAS.
  EXPECT_EQ(publish.serviceDescriptorExtensionControl().rawValue, 0x0247);
}

TEST(NANServiceDescriptorExtensionControl, ABitCountsOnlyUnderTheOneThatItRefines) {
  // 0x001A sets the GAS, multicast and many-to-many bits without the two bits they depend on, so
  // nothing is reported. 0x0015 has a datapath and many-to-many but lacks multicast 0x0008, so it
  // stays `ndp` with no multicast type.
  const std::pair<std::uint16_t, const char*> rows[] = {
      {0x001A, "none none none"},
      {0x0015, "followUp ndp none"},
      {0x000F, "gas nmsg oneToMany"},
      {0x001C, "none nmsg manyToMany"},
  };
  for (const auto& [raw, meaning] : rows) {
    const NANServiceDescriptorExtensionControl control{raw};
    EXPECT_EQ(fmt::format("{} {} {}", furtherServiceDiscoveryFunction(control), datapathParametersType(control),
                          datapathMulticastType(control)),
              meaning);
  }
}

TEST_F(NANConfiguration, BothEndsKnowADatapathByTheSameIdentifier) {
  // The responder's management address is drawn separately for each end, so the shared identifier
  // cannot depend on it. The text below shows the initiator's data address and the instance ID.
  const NANDatapath::Configuration request{.instanceID = 3,
                                           .initiatorDataAddress = subscriberData,
                                           .initiatorSubscribeID = 7,
                                           .serviceName = chat,
                                           .responderPublishID = 12,
                                           .responderManagementAddress = WiFiAddress::random()};
  const NANDatapath::ResponseConfiguration response{.instanceID = 3,
                                                    .publishID = 12,
                                                    .initiatorManagementAddress = WiFiAddress::random(),
                                                    .initiatorDataAddress = subscriberData,
                                                    .responderManagementAddress = WiFiAddress::random(),
                                                    .responderDataAddress = WiFiAddress::random(),
                                                    .serviceName = chat,
                                                    .dialogToken = 1,
                                                    .status = NANDatapath::Status::accepted};
  EXPECT_EQ(response.identifier(), request.identifier());
  EXPECT_EQ(textOf(response), "ResponseConfiguration 02:11:22:33:44:55[3]");
}

TEST(NANDatapathServiceType, AnUnknownClientNumberIsAdaptive) {
  using enum NANDatapath::ServiceType;
  // The last number would become 1, and so `realtime`, if it were cut to 32 bits before the check.
  const std::pair<std::int64_t, NANDatapath::ServiceType> rows[] = {
      {0, adaptive}, {1, realtime}, {2, lowLatency}, {3, adaptive}, {-1, adaptive}, {0x1'0000'0001, adaptive}};
  for (const auto& [number, type] : rows) EXPECT_EQ(NANDatapath::serviceTypeFromClient(number), type) << number;
}

}  // namespace
}  // namespace peerlink
