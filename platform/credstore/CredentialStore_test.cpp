#include "platform/credstore/CredentialStore.h"

#include "platform/log/Log.h"
#include "platform/notices/Notices.h"
#include "testing/BothWorlds.h"

namespace platform::credstore {
namespace {

using enum CredentialStatus;
using Items = std::vector<CredentialItem>;

CredentialItem itemOf(std::string service, std::string account, std::string_view secret = "the secret") {
  return {.accessGroup = "group",
          .service = std::move(service),
          .account = std::move(account),
          .label = "private",
          .isInvisible = true,
          .data = crypto::SecretBytes{asBytes(secret)}};
}

struct CredentialStoreTest : InBothWorlds {
  Files& files = Files::current();
  const Path itemsFile = stateDirectory() / "credentials" / std::to_string(geteuid()) / "items";
  const Path keyFile = stateDirectory() / "keys" / std::to_string(geteuid()) / "credentials";
};
INSTANTIATE_TEST_SUITE_P(, CredentialStoreTest, testing::Bool(), worldName);

TEST_P(CredentialStoreTest, AddsUpdatesFindsAndRemoves) {
  const auto renewed = itemOf("chat", "alice", "another secret");
  auto shared = itemOf("chat", "alice");
  shared.isSynchronizable = true;
  shared.syncViewHint = "Home";
  CallCounter changes;
  const NoticeObserver observer{"morvanesys.security.view-change.Home", SerialQueue{"observer"}, changes.handler()};

  EXPECT_EQ(copyMatching({}).status, itemNotFound);
  EXPECT_EQ(update(renewed), itemNotFound);
  for (const auto& item : {itemOf("chat", "alice"), shared, itemOf("chat", "bob"), itemOf("mail", "alice")}) {
    EXPECT_EQ(add(item), success);
  }
  EXPECT_TRUE(changes.reaches(1));
  EXPECT_EQ(add(renewed), duplicateItem);
  EXPECT_EQ(update(renewed), success);
  EXPECT_EQ(copyMatching({.service = "chat"}).items, (Items{renewed, shared, itemOf("chat", "bob")}));

  EXPECT_EQ(remove({.service = "chat", .account = "alice"}), success);
  EXPECT_EQ(remove(CredentialQuery::naming(shared)), itemNotFound);
  EXPECT_TRUE(changes.reaches(2));
  Process later{machine, identityOf("/bin/later")};
  EXPECT_EQ(later.run([] { return copyMatching({}).items; }), (Items{itemOf("chat", "bob"), itemOf("mail", "alice")}));
}

TEST_P(CredentialStoreTest, SecretsAreEncryptedAndBoundToTheirAttributes) {
  add(itemOf("chat", "alice"));
  for (const auto& file : {itemsFile, keyFile}) {
    EXPECT_EQ(files.status(file)->mode, 0600);
    EXPECT_EQ(files.status(file.parent_path())->mode, 0700);
  }
  std::string stored{asText(*files.read(itemsFile))};
  EXPECT_EQ(stored.find("the secret"), std::string::npos);

  files.replace(itemsFile, asBytes(stored.replace(stored.find("alice"), 5, "eliza")));
  EXPECT_EQ(copyMatching({.service = "chat"}).status, damaged);
  EXPECT_EQ(remove({.service = "chat"}), success);
}

TEST_P(CredentialStoreTest, ALostKeyLosesNoItemAndStopsNoNewOne) {
  const LogCapture log;
  add(itemOf("chat", "alice"));
  const auto key = files.read(keyFile).value();
  files.remove(keyFile);
  EXPECT_EQ(copyMatching({.service = "chat"}).status, damaged);
  EXPECT_TRUE(log.contains(itemsFile.string()) && log.contains(keyFile.string()));

  EXPECT_EQ(add(itemOf("chat", "bob")), success);
  EXPECT_EQ(copyMatching({.account = "bob"}).items, (Items{itemOf("chat", "bob")}));
  EXPECT_EQ(copyMatching({.account = "alice"}).status, damaged);

  files.replace(keyFile, key);
  EXPECT_EQ(copyMatching({.account = "alice"}).items, (Items{itemOf("chat", "alice")}));
}

TEST_P(CredentialStoreTest, NoFailureLooksLikeAnEmptyStore) {
  files.replace(itemsFile, asBytes("damaged"));
  EXPECT_EQ(copyMatching({}).status, damaged);
  EXPECT_EQ(add(itemOf("chat", "bob")), success);
  EXPECT_EQ(copyMatching({}).items, (Items{itemOf("chat", "bob")}));
  EXPECT_EQ(files.read(Path{itemsFile} += ".damaged"), copyOf(asBytes("damaged")));

  files.remove(itemsFile);
  files.makeDirectories(itemsFile);
  EXPECT_EQ(copyMatching({}).status, unavailable);
  EXPECT_EQ(add(itemOf("chat", "bob")), unavailable);
}

TEST(CredentialStore, AKilledWriterLeavesItOldOrNew) {
  const TestMachine host{/*isSimulated=*/false};
  add(itemOf("chat", "alice"));
  killWritersAtWork(
      [](int version) { update(itemOf("chat", "alice", std::to_string(version) + std::string(50'000, ' '))); },
      [] {
        const auto found = copyMatching({});
        EXPECT_EQ(found.status, success);
        return found.items.empty() ? -1 : std::stoi(std::string{asText(found.items[0].data.bytes())});
      });
}

}  // namespace
}  // namespace platform::credstore
