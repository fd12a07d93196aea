#include "platform/credstore/CredentialStore.h"

#include <mutex>
#include <set>

#include "platform/crypto/AES.h"
#include "platform/log/LogHandle.h"
#include "platform/notices/Notices.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/text/Unicode.h"
#include "platform/value/Archive.h"

namespace platform {

std::string_view credentialStoreStatusDescription(CredentialStatus status) {
  switch (status) {
    case CredentialStatus::success:
      return "No error";
    case CredentialStatus::duplicateItem:
      return "The item is already in the credential store";
    case CredentialStatus::itemNotFound:
      return "The item is not in the credential store";
    case CredentialStatus::unavailable:
      return "The credential store cannot be read or written";
    case CredentialStatus::damaged:
      return "The credential store is damaged";
  }
  return "unknown";
}

CredentialQuery CredentialQuery::naming(const CredentialItem& item) {
  return {item.accessGroup, item.service, item.account, item.label, item.isSynchronizable};
}

namespace credstore {
namespace {

constexpr LogHandle logger{"morvanesys.platform", "credstore"};

struct Damaged {};

template <class T>
T intact(std::optional<T> value) {
  if (!value) throw Damaged{};
  return *std::move(value);
}

Dictionary attributesOf(const CredentialItem& item) {
  Dictionary attributes{{"accessGroup", item.accessGroup},
                        {"service", item.service},
                        {"account", item.account},
                        {"label", item.label},
                        {"synchronizable", item.isSynchronizable},
                        {"invisible", item.isInvisible},
                        {"thisDeviceOnly", item.isThisDeviceOnly}};
  if (item.syncViewHint) attributes.set("syncViewHint", *item.syncViewHint);
  return attributes;
}

CredentialItem itemWith(const Value& attributes) {
  const auto text = [&](const char* key) { return intact(attributes[key].as<std::string>()); };
  const auto flag = [&](const char* key) { return intact(attributes[key].as<bool>()); };
  return {
      text("accessGroup"),    text("service"),   text("account"),        text("label"),
      flag("synchronizable"), flag("invisible"), flag("thisDeviceOnly"), attributes["syncViewHint"].as<std::string>()};
}

bool matches(const CredentialQuery& query, const CredentialItem& item) {
  const auto fits = [](const auto& wanted, const auto& actual) { return !wanted || *wanted == actual; };
  const bool serviceFits = query.service && query.ignoresCaseOfService
                               ? lowercased(*query.service) == lowercased(item.service)
                               : fits(query.service, item.service);
  return fits(query.accessGroup, item.accessGroup) && serviceFits && fits(query.account, item.account) &&
         fits(query.label, item.label) && fits(query.isSynchronizable, item.isSynchronizable);
}

struct Entry {
  CredentialItem item;  ///< Only the item's attributes are used.
  ByteString sealedData;
};

std::vector<Entry> entriesIn(ByteView content) {
  std::vector<Entry> entries;
  for (const auto& stored : intact(intact(unarchive(content, KindSet::all())).as<Array>())) {
    entries.push_back({itemWith(stored["attributes"]), intact(stored["sealedData"].as<ByteString>())});
  }
  return entries;
}

/// The parsed content of the file that this process has read last. Each change makes every running service of a daemon
/// read the file, which is parsed only once for them all.
class LastReading {
 public:
  std::vector<Entry> entriesIn(const ByteString& content) {
    const std::lock_guard lock{mutex_};
    if (content != content_) {
      entries_ = credstore::entriesIn(content);
      content_ = content;
    }
    return entries_;
  }

 private:
  std::mutex mutex_;
  std::optional<ByteString> content_;
  std::vector<Entry> entries_;
};

Path ownDirectory(const char* name) {
  return stateDirectory() / name / std::to_string(Process::current().identity().userID);
}
Path itemsPath() { return ownDirectory("credentials") / "items"; }
Path keyPath() { return ownDirectory("keys") / "credentials"; }

/// Holds the current user's store, locked and loaded, for the length of one request.
class Transaction {
 public:
  /// To add an item, a store that cannot be parsed is set aside and begun anew.
  explicit Transaction(bool adds) {
    const auto content = files_.read(itemsPath());
    if (!content) return;
    try {
      entries_ = Process::current().the<LastReading>().entriesIn(*content);
    } catch (const Damaged&) {
      if (!adds) throw;
      const auto aside = itemsPath() += ".damaged";
      files_.replace(aside, *content, Files::privateFile);
      logger.logError("The damaged credential store is now {}", aside.string());
    }
  }

  bool contains(const CredentialQuery& query) const {
    return std::ranges::any_of(entries_, [&](const Entry& entry) { return matches(query, entry.item); });
  }

  std::vector<CredentialItem> open(const CredentialQuery& query) {
    const auto key = intact(storedKey());
    std::vector<CredentialItem> items;
    for (auto [item, sealedData] : entries_) {
      if (!matches(query, item)) continue;
      item.data = intact(crypto::openGCM(key, sealedData, archive(attributesOf(item))));
      items.push_back(std::move(item));
    }
    return items;
  }

  void store(const CredentialItem& item) {
    Entry entry{item, crypto::sealGCM(keyForNewItem(), item.data.bytes(), archive(attributesOf(item)))};
    const auto name = CredentialQuery::naming(item);
    const auto old = std::ranges::find_if(entries_, [&](const Entry& known) { return matches(name, known.item); });
    (old != entries_.end() ? *old : entries_.emplace_back()) = std::move(entry);
    noteChange(item);
    commit();
  }

  void remove(const CredentialQuery& query) {
    for (const auto& entry : entries_) {
      if (matches(query, entry.item)) noteChange(entry.item);
    }
    std::erase_if(entries_, [&](const Entry& entry) { return matches(query, entry.item); });
    commit();
  }

 private:
  std::optional<crypto::AES256Key> storedKey() {
    auto stored = files_.read(keyPath());
    if (!stored) return std::nullopt;
    return crypto::AES256Key::fromBytes(crypto::SecretBytes::adopt(*std::move(stored)).bytes());
  }

  /// After the loss of a key the old items stay, because a backup of the key may still open them.
  crypto::AES256Key keyForNewItem() {
    if (const auto key = storedKey()) return *key;
    const auto made = crypto::AES256Key::random();
    files_.makeDirectories(keyPath().parent_path(), Files::privateDirectory);
    files_.replace(keyPath(), made.bytes(), Files::privateFile);
    return made;
  }

  Files::Token lock() {
    const auto directory = itemsPath().parent_path();
    files_.makeDirectories(directory, Files::privateDirectory);
    return files_.lock(directory / "lock");
  }

  void noteChange(const CredentialItem& item) {
    if (item.isSynchronizable && item.syncViewHint) changedViews_.insert(*item.syncViewHint);
  }

  void commit() {
    Array stored;
    for (const auto& [item, sealedData] : entries_) {
      stored.push_back(Dictionary{{"attributes", attributesOf(item)}, {"sealedData", sealedData}});
    }
    files_.replace(itemsPath(), archive(std::move(stored)), Files::privateFile);
    for (const auto& view : changedViews_) postNotice(viewChangeNotice(view));
  }

  Files& files_ = Files::current();
  const Files::Token lock_ = lock();
  std::vector<Entry> entries_;
  std::set<std::string> changedViews_;
};

/// Does `work` if the request's condition holds: either that an item matches `query`, or that none does.
template <class Work>
CredentialStatus request(const CredentialQuery& query, bool needsMatch, Work work) {
  try {
    Transaction transaction{/*adds=*/!needsMatch};
    if (transaction.contains(query) != needsMatch) {
      return needsMatch ? CredentialStatus::itemNotFound : CredentialStatus::duplicateItem;
    }
    work(transaction);
    return CredentialStatus::success;
  } catch (const FileError& error) {
    logger.logError("Failed to use {}", error.what());
    return CredentialStatus::unavailable;
  } catch (const Damaged&) {
    logger.logError(
        "{} is damaged, or {} is not its key. Restore both from one backup, or remove the first to begin anew",
        itemsPath().string(), keyPath().string());
    return CredentialStatus::damaged;
  }
}

}  // namespace

CredentialStatus add(const CredentialItem& item) {
  return request(CredentialQuery::naming(item), /*needsMatch=*/false, [&](Transaction& all) { all.store(item); });
}

CredentialStatus update(const CredentialItem& item) {
  return request(CredentialQuery::naming(item), /*needsMatch=*/true, [&](Transaction& all) { all.store(item); });
}

CredentialMatches copyMatching(const CredentialQuery& query) {
  CredentialMatches found;
  found.status = request(query, /*needsMatch=*/true, [&](Transaction& all) { found.items = all.open(query); });
  return found;
}

CredentialStatus remove(const CredentialQuery& query) {
  return request(query, /*needsMatch=*/true, [&](Transaction& all) { all.remove(query); });
}

std::string viewChangeNotice(std::string_view view) { return fmt::format("morvanesys.security.view-change.{}", view); }

}  // namespace credstore
}  // namespace platform
