/*
 * Tests the key store on the real credential storage, with simulated time and a captured log. Most
 * tests act through the key store or the storage and then look at the raw credential items, so
 * they also pin down what is written. Changes reach live keys through notices, which are delivered
 * when the simulation settles. Two storages derived from the real one stop after a number of
 * writes or count the loads.
 */
#include "PeerFabric/Pairing/LongTermPairingKeyStore.h"

#include <gmock/gmock.h>

#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "PeerFabric/Pairing/MorvaneCredstore.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "platform/system/Directories.h"

namespace peerlink {
namespace {

using ::testing::ElementsAre, ::testing::IsEmpty, ::testing::UnorderedElementsAre;
namespace credstore = platform::credstore;

/// The real storage, in a daemon that is killed or finds its disk full after some writes.
struct InterruptedCredstore : MorvaneCredstore {
  // Thrown out of a write to end the operation there, as a kill would: the code after the write
  // does not run.
  struct Killed {};

  // `writes` is how many writes succeed. After that a write throws when `isKilled` is set, and
  // otherwise returns false.
  InterruptedCredstore(int writes, bool isKilled) : writesLeft{writes}, isKilled{isKilled} {}

  bool storePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) override {
    return mayWrite() && MorvaneCredstore::storePrivateIdentity(identity, service);
  }
  bool storePublicIdentity(const PublicIdentity& identity, const NANServiceName& service, bool synchronize) override {
    return mayWrite() && MorvaneCredstore::storePublicIdentity(identity, service, synchronize);
  }
  bool deletePrivateIdentity(const PrivateIdentity& identity, const NANServiceName& service) override {
    return mayWrite() && MorvaneCredstore::deletePrivateIdentity(identity, service);
  }
  bool mayWrite() {
    // A refused write is counted too, so a negative `writesLeft` after a run shows that it was
    // interrupted. With one write allowed, the first brings it to 0 and passes, and the second
    // brings it to -1 and is stopped.
    if (--writesLeft < 0 && isKilled) throw Killed{};
    return writesLeft >= 0;
  }

  int writesLeft;
  const bool isKilled;
};

// Counts how often the storage is read, to show how far searches for unknown devices are limited.
struct CountingCredstore : MorvaneCredstore {
  std::optional<Identities> loadIdentities(const NANServiceName& service) override {
    ++loads;
    return MorvaneCredstore::loadIdentities(service);
  }

  int loads = 0;
};

// The members are made in the order of their declaration: the simulation exists before the storage
// and outlives it, and `store` shares the storage that the tests change directly.
class KeyStoreTest : public ::testing::Test {
 protected:
  // Asks the credential store itself, past MorvaneCredstore, so items that a load would ignore are
  // seen too. Without a label the query matches items of each label.
  static std::vector<platform::CredentialItem> items(std::optional<std::string> label = std::nullopt) {
    return credstore::copyMatching({.label = std::move(label)}).items;
  }
  static std::vector<std::string> accounts(const char* label) {
    std::vector<std::string> found;
    for (const auto& item : items(label)) found.push_back(item.account);
    return found;
  }
  static std::string accountOf(const PrivateIdentity& own) { return own.identity.identifier.description(); }
  // Compares the whole public identity, so a device with the same identifier but another signing
  // key does not count.
  static bool isPaired(const LongTermPairingKeys& keys, const PrivateIdentity& other) {
    return keys.pairedDevices->firstPairedDevice([&](const auto& device) { return device == other.publicIdentity(); })
        .has_value();
  }

  platform::Simulation simulation;
  platform::LogCapture log;
  const NANServiceName chat = *NANServiceName::validate("Chat");
  const std::shared_ptr<MorvaneCredstore> storage = std::make_shared<MorvaneCredstore>();
  const LongTermPairingKeyStore store{storage};
  const PrivateIdentity peer = PrivateIdentity::generate();
};

TEST_F(KeyStoreTest, MakesOneIdentityForEachServiceAndStoresNoKeyInTheClear) {
  // Without permission to create, a lookup must neither give keys nor leave an item behind.
  EXPECT_FALSE(store.keys(chat, false));
  EXPECT_THAT(items(), IsEmpty());

  const auto keys = store.keys(chat, true).value();
  const auto& own = keys.myIdentity;
  EXPECT_EQ(keys.pairedDevices->description(), "0 devices");
  const platform::CredentialItem secret{
      "morvanesys.peerlinkd",    "Chat", accountOf(own), "private", false, true, true, std::nullopt,
      own.binaryRepresentation()};
  const platform::CredentialItem shared{"morvanesys.peerlinkd",
                                        "Chat",
                                        accountOf(own),
                                        "public",
                                        true,
                                        true,
                                        false,
                                        "HomeDevices",
                                        own.publicIdentity().binaryRepresentation()};
  // Compares complete items, so a change to any of their fields shows here. The private item comes
  // first, as it is written first.
  EXPECT_EQ(items(), (std::vector{secret, shared}));

  // Service names that differ only in case share one identity, while another name gets its own.
  EXPECT_EQ(store.keys(*NANServiceName::validate("cHAT"), true).value().myIdentity, own);
  EXPECT_NE(store.keys(*NANServiceName::validate("print"), true).value().myIdentity, own);

  const auto file = platform::Files::current().read(platform::stateDirectory() / "credentials/0/items").value();
  // Looks for the raw bytes of both secrets in the stored file, and for their hexadecimal form in
  // the log.
  for (const ByteView key : {own.signingKey.raw().bytes(), own.identity.presharedSymmetricKey.bytes()}) {
    EXPECT_TRUE(std::ranges::search(file, key).empty());
    EXPECT_FALSE(log.contains(hexString(key)));
  }

  storage->deleteIdentities(chat);
  EXPECT_FALSE(store.keys(chat, false));
  // Two services had two items each. The two that are left belong to "print", so deleting one
  // service does not touch the other.
  EXPECT_EQ(items().size(), 2);
}

TEST_F(KeyStoreTest, FollowsPairedDevicesAndKeepsThemWhenTheirSynchronizedItemGoes) {
  const auto keys = store.keys(chat, true).value();
  int updates = 0;
  keys.setUpdatedPairedDevicesHandler([&] { ++updates; });
  storage->storePublicIdentity(peer.publicIdentity(), chat, true);
  simulation.settle();
  EXPECT_EQ(updates, 1);
  // A paired device that is stored as synchronized also gets a local item, which the last part of
  // this test depends on.
  EXPECT_THAT(accounts("public_local"), ElementsAre(accountOf(peer)));

  // Keeps the identifier and changes only the signing key, so it takes the place of `peer` under
  // the same account.
  const PrivateIdentity rekeyed{peer.identity, P256PrivateKey::generate()};
  storage->storePublicIdentity(rekeyed.publicIdentity(), chat, true);
  // The simulation has not settled since the write, so no notice has arrived; the search itself
  // has to find the new key.
  EXPECT_TRUE(isPaired(keys, rekeyed)) << "a search does not wait for the notice";
  EXPECT_FALSE(isPaired(keys, peer));

  // Removes only the synchronized item. The local one still holds the first key, so the device
  // counts again as `peer` and not as `rekeyed`.
  credstore::remove({.account = accountOf(peer), .label = "public"});
  EXPECT_TRUE(isPaired(store.keys(chat, false).value(), peer));
  storage->deleteIdentities(chat);
  simulation.settle();
  // The changes since the first settle lead to one more update together, not to one each.
  EXPECT_EQ(updates, 2);
  // Keys that are in use keep their device although the items of the service are gone.
  EXPECT_EQ(keys.pairedDevices->description(), "1 devices");
}

TEST_F(KeyStoreTest, ListensOnlyWhileSomeKeysLive) {
  auto first = store.keys(chat, true), second = store.keys(chat, true);
  // The count covers the whole log. In the first round the second keys still listen and one notice
  // is logged; in the second round nobody listens, so the count has to stay 1.
  for (auto* keys : {&first, &second}) {
    keys->reset();
    storage->storePublicIdentity(peer.publicIdentity(), chat, true);
    simulation.settle();
    EXPECT_EQ(log.count("Received credstore updated notification"), 1);
  }
}

TEST_F(KeyStoreTest, NamesThatOnlyDifferInTheirCompositionFillTheStoreNoFurther) {
  const auto composition = [](std::uint32_t number) {
    std::string name;
    // Bit n of `number` picks the form of letter n: one code point, or an e with a combining
    // accent. The number 5, binary 101, gives letters 0 and 2 the first form. Seven letters make
    // 128 names that look the same.
    for (int letter = 0; letter < 7; ++letter) name += (number >> letter & 1) != 0 ? "\u00e9" : "e\u0301";
    return *NANServiceName::validate(name);
  };
  // Stays alive through the loop, so this service keeps its monitor. The keys made in the loop are
  // dropped at once.
  const auto running = store.keys(composition(0), true).value();
  for (std::uint32_t number = 1; number <= MorvaneCredstore::mostUnpairedServices; ++number) {
    EXPECT_TRUE(store.keys(composition(number), true));
  }
  // One service more than the limit was given keys, so one identity had to go. The first is the
  // oldest, but its keys are in use, so it must not be that one.
  EXPECT_EQ(accounts("private").size(), MorvaneCredstore::mostUnpairedServices);
  EXPECT_EQ(accounts("private").front(), accountOf(running.myIdentity));
}

TEST_F(KeyStoreTest, RemovesBadlyFormedItemsButNotForeignOnes) {
  const auto add = [&](const char* group, const char* label, platform::crypto::SecretBytes data) {
    credstore::add({.accessGroup = group, .service = "Chat", .account = "a", .label = label, .data = std::move(data)});
  };
  // The contents of the first two items are exchanged: a public identity under the private label,
  // and the reverse. Neither may be loaded.
  add(MorvaneCredstore::daemonAccessGroup, "private", peer.publicIdentity().binaryRepresentation());
  add(MorvaneCredstore::daemonAccessGroup, "public", peer.binaryRepresentation());
  add(MorvaneCredstore::daemonAccessGroup, "note", {});
  add("another program", "private", {});
  const auto loaded = storage->loadIdentities(chat).value();
  EXPECT_FALSE(loaded.privateIdentity);
  EXPECT_THAT(loaded.publicIdentities, IsEmpty());
  // Loading removed the two exchanged items. The one with an unknown label and the one of another
  // access group stay.
  EXPECT_EQ(items().size(), 2);
  EXPECT_EQ(items("note").size() + items("private").size(), 2);
}

TEST_F(KeyStoreTest, ForgedRequestsReadTheStoreOnceASecondAndANewDeviceCountsAtOnce) {
  const auto counting = std::make_shared<CountingCredstore>();
  const auto keys = LongTermPairingKeyStore{counting}.keys(chat, true).value();
  // Making the keys reads the storage as well, so the count starts after that.
  counting->loads = 0;
  for (int second = 1; second <= 3; ++second) {
    // Each search misses, and ten misses within a second may cost only one read. After the third
    // second the count is 3, not 30.
    for (int request = 0; request < 10; ++request) EXPECT_FALSE(isPaired(keys, peer));
    EXPECT_EQ(counting->loads, second);
    simulation.runFor(1s);
  }
  // Uses up the read that the new second allows. The device stored next must then be found because
  // of its notice, without running another second.
  EXPECT_FALSE(isPaired(keys, peer));
  storage->storePublicIdentity(peer.publicIdentity(), chat, true);
  simulation.settle();
  EXPECT_TRUE(isPaired(keys, peer));
}

TEST_F(KeyStoreTest, AnotherDeviceCannotReplaceTheIdentity) {
  const auto own = store.keys(chat, true).value().myIdentity;
  // "Chat" has an identity already and "print" has none: the synchronized private item must
  // neither replace the first nor be taken up as the second.
  for (const auto* service : {"Chat", "print"}) {
    credstore::add({.accessGroup = MorvaneCredstore::daemonAccessGroup,
                    .service = service,
                    .account = accountOf(peer),
                    .label = "private",
                    .isSynchronizable = true,
                    .data = peer.binaryRepresentation()});
  }
  EXPECT_EQ(store.keys(chat, true).value().myIdentity, own);
  EXPECT_NE(store.keys(*NANServiceName::validate("print"), true).value().myIdentity, peer);
}

TEST_F(KeyStoreTest, AnIdentityOutlivesAnUnreadableStoreAndIsReplacedWhenItsKeyIsLost) {
  const auto own = store.keys(chat, true).value().myIdentity;
  auto& files = platform::Files::current();
  const auto itemsFile = platform::stateDirectory() / "credentials/0/items";
  const auto stored = files.read(itemsFile).value();
  files.replace(itemsFile, asBytes("damaged"));
  // Keys are asked for with permission to create, yet a damaged file must give none. A new
  // identity here would displace the one that returns with the file.
  EXPECT_FALSE(store.keys(chat, true));
  files.replace(itemsFile, stored);
  EXPECT_EQ(store.keys(chat, true).value().myIdentity, own);

  // Without this key the stored items cannot be read again, so waiting would not help and a new
  // identity is made. The second lookup shows that it is kept and not made anew each time.
  files.remove(platform::stateDirectory() / "keys/0/credentials");
  const auto next = store.keys(chat, true).value().myIdentity;
  EXPECT_NE(next, own);
  EXPECT_EQ(store.keys(chat, true).value().myIdentity, next);
}

TEST_F(KeyStoreTest, AnIdentityWhosePublicItemCannotBeWrittenIsStillUsed) {
  storage->storePrivateIdentity(peer, chat);
  // Refuses each write from the start, without a kill. The private item is there already, so the
  // lookup must succeed without its public item.
  const LongTermPairingKeyStore onFullDisk{std::make_shared<InterruptedCredstore>(0, false)};
  EXPECT_EQ(onFullDisk.keys(chat, true).value().myIdentity, peer);
}

TEST_F(KeyStoreTest, AnInterruptionAtAnyWriteLosesNoIdentityAndLeavesNoSecondOne) {
  for (const int storedIdentities : {0, 1, 3}) {
    for (const bool isKilled : {true, false}) {
      // Allows one write more in each pass, so the interruption moves through each write in turn.
      // The loop ends with the first pass that is not interrupted, when `writesLeft` is 0 or more;
      // the initial -1 only starts it.
      for (int writes = 0, writesLeft = -1; writesLeft < 0; ++writes) {
        SCOPED_TRACE(fmt::format("{} identities, killed {}, {} writes", storedIdentities, isKilled, writes));
        credstore::remove({});
        for (int count = 0; count < storedIdentities; ++count) {
          const auto earlier = PrivateIdentity::generate();
          storage->storePrivateIdentity(earlier, chat);
          // The first identity gets no public item, as after a kill between the two writes of a
          // store.
          if (count > 0) storage->storePublicIdentity(earlier.publicIdentity(), chat, true);
        }
        storage->storePublicIdentity(peer.publicIdentity(), chat, true);
        const auto before = accounts("private");

        const auto interrupted = std::make_shared<InterruptedCredstore>(writes, isKilled);
        try {
          LongTermPairingKeyStore{interrupted}.ensureKeys(chat);
        } catch (const InterruptedCredstore::Killed&) {
        }
        writesLeft = interrupted->writesLeft;
        const auto survivors = accounts("private");
        // An interrupted run may remove surplus identities but not add one. Only a service that
        // had none may end up with one.
        EXPECT_LE(survivors.size(), std::max(storedIdentities, 1));
        if (before.size() == 1) {
          EXPECT_EQ(survivors, before);
        }

        // The next run on a working storage has to finish what was interrupted, whatever state
        // that left.
        const auto keys = store.keys(chat, true).value();
        // A single survivor may already be known to other devices, so it has to be the one that is
        // used.
        if (survivors.size() == 1) {
          EXPECT_EQ(accountOf(keys.myIdentity), survivors.front());
        }
        EXPECT_THAT(accounts("private"), ElementsAre(accountOf(keys.myIdentity)));
        EXPECT_THAT(accounts("public"), UnorderedElementsAre(accountOf(keys.myIdentity), accountOf(peer)));
        EXPECT_THAT(accounts("public_local"), ElementsAre(accountOf(peer)));
        // The service's own public item is stored beside the peer's but does not count as a paired
        // device.
        EXPECT_EQ(keys.pairedDevices->description(), "1 devices");
      }
    }
  }
}

}  // namespace
}  // namespace peerlink
