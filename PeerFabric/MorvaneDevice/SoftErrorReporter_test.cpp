/*
 * Drives the reporter through the platform's policy switches and event store, covering the metric,
 * the link and the failures.
 */
#include "PeerFabric/MorvaneDevice/SoftErrorReporter.h"

#include "platform/sinks/EventSink.h"
#include "testing/DeviceTest.h"
#include "testing/Failures.h"

namespace peerlink {
namespace {

using SoftErrors = DeviceTest;

TEST_F(SoftErrors, BecomeAMetricOrALinkThatTheServiceNameCannotExtend) {
  platform::eventSink::collect();
  SoftErrorReporter reporter;
  reporter.reportLeakedServiceRegistration("_a._udp.local", 5, false);
  reporter.reportLeakedServiceRegistration("_a&B=c._udp.local", 5, true);
  EXPECT_EQ(platform::eventSink::storedEvents(platform::Process::current().name()).size(), 1U);
  // In the name, "&" becomes %26 and "=" becomes %3D, so the text stays inside the title; the next
  // bare "&" starts Description.
  EXPECT_TRUE(log.contains("Registration%20_a%26B%3Dc._udp.local%20Leaked%20%5B5%5D&Description="));
}

TEST_F(SoftErrors, FailWhenNobodyTakesThem) {
  auto& policy = platform::SoftError::policy();
  SoftErrorReporter reporter, orphan;
  policy.opensReports = false;
  reporter.reportLeakedServiceRegistration("_a", 0, true);
  EXPECT_TRUE(log.contains("Failed to create Bugdrop with error: "));
  policy.acceptsOffers = false;
  EXPECT_THAT([&] { reporter.reportLeakedServiceRegistration("_a", 0, true); }, failsWith(Morvane80211Status::timeout));

  // The orphan makes its first call while the service is unavailable. The second pass, with the
  // service back, still has to fail because the empty first result is kept.
  for (const bool isAvailable : {false, true}) {
    policy.isAvailable = isAvailable;
    EXPECT_THAT([&] { orphan.reportLeakedServiceRegistration("_a", 0, false); },
                failsWith(Morvane80211Status::notSupported));
  }
}

}  // namespace
}  // namespace peerlink
