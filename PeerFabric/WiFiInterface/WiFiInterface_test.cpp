/*
 * Checks the interface's settings and its neighbour table against a scripted driver, which records
 * its calls and refuses as many of each kind as `refusals` says. One test gives a property an
 * updater of its own, to choose the status of each refusal and so tell apart the values that are
 * retried, kept for `reapply` or dropped. The simulated clock decides when a retry happens.
 */
#include "PeerFabric/WiFiInterface/WiFiInterface.h"

#include <gmock/gmock.h>

#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "testing/Failures.h"
#include "testing/ScriptedDriver.h"

namespace peerlink {
namespace {

using testing::ElementsAre, testing::IsEmpty;

struct WiFiInterfaceTest : testing::Test {
  platform::Simulation simulation;
  platform::LogCapture log;
  const std::shared_ptr<ScriptedDriver> driver = std::make_shared<ScriptedDriver>();
  const WiFiAddress other{{2, 0, 0, 0, 0, 9}};
  const Morvane80211Status busy{platform::errors::busy};
};

TEST_F(WiFiInterfaceTest, TakesWhatTheDriverReportsAndWritesDefaultsForTheRest) {
  // The driver reports everything at first, so construction writes nothing.
  EXPECT_EQ(WiFiInterface{driver}.description(), "WiFiInterface[nan0]<02:00:00:00:00:01>");
  EXPECT_THAT(driver->calls, IsEmpty());

  driver->link = {};
  driver->address = {};
  driver->country = {};
  // The refused link state is logged and does not stop the constructor, which goes on to write the
  // MAC address.
  driver->refusals["setLinkState"] = 1;
  const auto interface = std::make_unique<WiFiInterface>(driver);
  // The updater skips `xz`, so this adds no call to the list below.
  interface->countryCode.reapply();
  EXPECT_THAT(driver->calls, ElementsAre("setLinkState", "setMACAddress"));
  EXPECT_EQ(driver->address, interface->macAddress.get().locallyAdministered());
  EXPECT_EQ(interface->countryCode.get(), CountryCode::xz);
  EXPECT_TRUE(log.contains("setting WiFiInterfaceLinkState to default value Link Down"));
  EXPECT_TRUE(log.contains("Failed to initially set the WiFiInterfaceLinkState to "));
}

TEST_F(WiFiInterfaceTest, APropertyCachesOnlyWhatTheDriverHas) {
  const auto interface = std::make_unique<WiFiInterface>(driver);
  auto& address = interface->macAddress;
  const auto first = address.get();
  address.set(first);
  EXPECT_THAT(driver->calls, IsEmpty());

  driver->refusals["setMACAddress"] = 1;
  address.set(other);
  EXPECT_EQ(address.get(), first);
  // The same value is written again, because the cache still has the first address and so differs
  // from it.
  address.set(other);
  EXPECT_EQ(address.get(), other);
  EXPECT_EQ(log.count("Successfully updated WiFiAddress to 02:00:00:00:00:09"), 1U);

  address.updateCachedValue(std::nullopt);
  EXPECT_EQ(address.get(), other);
  // This changes the cache alone, so the driver keeps the other address until `reapply` writes the
  // cached one.
  address.updateCachedValue(first);
  EXPECT_EQ(driver->address, other);
  address.reapply();
  EXPECT_EQ(driver->address, first);
}

TEST_F(WiFiInterfaceTest, ARefusedValueIsWrittenOnceTheDriverCanTakeIt) {
  std::optional<Morvane80211Status> refusal;
  std::string written;
  MutableDriverProperty<std::string> name{"name", "", [&](const std::string& value) {
                                            if (refusal) throw WiFiError{*refusal};
                                            written = value;
                                          }};
  // The work runs on a main queue because a refused write starts its retry timer on the current
  // one.
  const auto on = [&](auto work) { nanMain().runAndWait([&] { work(name); }); };
  const auto refuse = [&](Morvane80211Status status, const std::string& value) {
    // The refusal is lifted after the one write, so a later attempt finds a willing driver.
    refusal = status;
    on([&](auto& property) { property.set(value); });
    refusal.reset();
  };
  refuse(busy, "al");
  // The edit starts from the refused "al" and not from the cached empty text, which gives "alice".
  on([](auto& property) { property.modify([](std::string& value) { value += "ice"; }); });
  EXPECT_EQ(written, "alice");

  refuse(busy, "bob");
  simulation.runFor(busyDriverRetryDelay);
  EXPECT_EQ(name.get(), "bob");

  // A missing interface starts no timer, so a minute passes without a write, but the value is kept
  // for `reapply`.
  refuse(Morvane80211Status{platform::kernel::noDevice}, "carol");
  simulation.runFor(1min);
  EXPECT_EQ(written, "bob");
  on([](auto& property) { property.reapply(); });
  EXPECT_EQ(written, "carol");

  refuse(busy, "dave");
  // The reported value drops "dave" together with its retry. "frank" is refused for a reason that
  // is not kept either, so `reapply` is left with the cached "erin".
  name.updateCachedValue("erin");
  refuse(Morvane80211Status::notSupported, "frank");
  simulation.runFor(1min);
  EXPECT_EQ(written, "carol");
  on([](auto& property) { property.reapply(); });
  EXPECT_EQ(written, "erin");
}

TEST_F(WiFiInterfaceTest, AChangeThatFailsHalfWayIsWrittenAsFarAsItCame) {
  const auto interface = std::make_unique<WiFiInterface>(driver);
  // The list has already grown when this throws. `modify` writes the grown list and then passes
  // the exception on.
  const auto addAndFail = [&](auto& addresses) {
    addresses.push_back(other.ipv6LinkLocalAddress());
    throwIncorrectType();
  };
  EXPECT_THAT([&] { interface->ipv6Addresses.modify(addAndFail); }, failsWith(ParsingError::incorrectType));
  EXPECT_THAT(driver->ipv6, ElementsAre(other.ipv6LinkLocalAddress()));
}

TEST_F(WiFiInterfaceTest, NeighborEntriesFollowTheirFirstAndLastUser) {
  NeighborDiscoveryTable table{*driver};
  const auto ip = other.ipv6LinkLocalAddress();
  driver->refusals["postPeerPresence"] = 1;
  EXPECT_THAT([&] { table.add(other, ip); }, failsWith(ScriptedDriver::refusal));
  // The refused `add` left no entry, so this makes no call. The next two `add` calls post once and
  // count two users, and the `remove` after them brings the count to one.
  table.remove(other, ip);
  table.add(other, ip);
  table.add(other, ip);
  table.remove(other, ip);
  // Takes the calls recorded so far and empties the record, so the check at the end starts afresh.
  EXPECT_THAT(std::exchange(driver->calls, {}), ElementsAre("postPeerPresence", "postPeerPresence"));
  driver->refusals["postPeerAbsence"] = 1;
  EXPECT_THAT([&] { table.remove(other, ip); }, failsWith(ScriptedDriver::refusal));
  EXPECT_FALSE(driver->neighbors.empty());
  table.remove(other, ip);  // A refused removal can be repeated.
  table.add(other, ip);
  table.removeAll();
  // `removeAll` has forgotten the entry, so no further absence is posted.
  table.remove(other, ip);
  EXPECT_THAT(driver->calls,
              ElementsAre("postPeerAbsence", "postPeerAbsence", "postPeerPresence", "removeAllNeighborEntries"));
}

TEST_F(WiFiInterfaceTest, AnAddressHasOneNeighborWhichALateRemovalOfTheFormerOneSpares) {
  NeighborDiscoveryTable table{*driver};
  const WiFiAddress former{{2, 0, 0, 0, 0, 8}};
  const auto ip = other.ipv6LinkLocalAddress(), own = driver->address->ipv6LinkLocalAddress();
  driver->ipv6 = {own};
  // There is no entry for this address; it counts as taken because the interface itself has it.
  EXPECT_TRUE(table.belongsToAnother(other, own));
  EXPECT_FALSE(table.belongsToAnother(other, ip));
  table.add(former, ip);
  EXPECT_FALSE(table.belongsToAnother(former, ip));
  EXPECT_TRUE(table.belongsToAnother(other, ip));
  table.add(other, ip);
  // The entry now names the other MAC address, so this late removal does not match and leaves it
  // alone.
  table.remove(former, ip);
  EXPECT_THAT(driver->neighbors, ElementsAre(testing::Pair(ip, other)));
}

}  // namespace
}  // namespace peerlink
