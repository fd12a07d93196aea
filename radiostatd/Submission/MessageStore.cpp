/*
 * Holds messages as archives in a list ordered by writing, and drops from the front when their
 * total size exceeds the limit. New messages and restored ones both go through `insert`, which
 * keeps UUIDs unique and the size in step with the list. Reading a message back decodes its
 * archive again, so damaged bytes yield no message. The public changes report through
 * `didChange_`, but `restore` does not.
 */
#include "radiostatd/Submission/MessageStore.h"

#include "frameworks/radiostat/MessageForms.h"
#include "platform/queue/Time.h"
#include "platform/value/Archive.h"

namespace radiostatd {
namespace {

constexpr auto payloadKey = "_payload";
constexpr auto lastModifiedKey = "_lastModified";

}  // namespace

ByteString archiveOf(const Message& message) { return archive(toDictionary(message)); }

std::optional<Message> messageFromArchive(ByteView bytes) {
  using enum Value::Kind;
  // Bytes that cannot be unarchived become an empty value, which is no dictionary and so ends as
  // no message below.
  const auto form = unarchive(bytes, KindSet{boolean, text, array, dictionary} | KindSet::numbers()).value_or(Value{});
  const auto* entries = form.get<Dictionary>();
  return entries ? messageFromDictionary(*entries) : std::nullopt;
}

void RSMessageTelemStore::updateMessage(const Message& message) {
  logger.logDebug("Message store ingesting message with UUID: {} key: {} and original classname: {} size before: {}",
                  message.uuid(), message.key(), message.originalClassName(), storeSize_);
  insert(message, Date{referenceTime()});
  logger.logDebug("Size after: {}", storeSize_);
  didChange_();
}

std::optional<Message> RSMessageTelemStore::messageForUUID(std::string_view uuid) const {
  const auto entry = std::ranges::find(entries_, uuid, &Entry::uuid);
  return entry != entries_.end() ? messageFromArchive(entry->payload) : std::nullopt;
}

void RSMessageTelemStore::messageWasSubmittedWithUUID(std::string_view uuid) {
  // An unknown UUID changes nothing, so there is nothing to persist.
  if (remove(uuid)) didChange_();
}

void RSMessageTelemStore::clearMessageStore() {
  removeAll();
  didChange_();
}

Value RSMessageTelemStore::archived() const {
  Array stored;
  for (const auto& entry : entries_) {
    stored.emplace_back(Dictionary{{payloadKey, entry.payload}, {lastModifiedKey, entry.lastModified}});
  }
  return stored;
}

bool RSMessageTelemStore::restore(const Value& stored) {
  // The old content goes first, so a value that is no array leaves the store empty.
  removeAll();
  const auto* entries = stored.get<Array>();
  if (!entries) return false;
  bool isWhole = true;
  for (const auto& entry : *entries) {
    const auto* payload = entry[payloadKey].get<ByteString>();
    if (const auto message = payload ? messageFromArchive(*payload) : std::nullopt) {
      // An entry without a readable date is kept with a default one. The date does not affect what
      // is dropped, as the list order decides that.
      insert(*message, entry[lastModifiedKey].as<Date>().value_or(Date{}));
    } else {
      isWhole = false;
    }
  }
  return isWhole;
}

void RSMessageTelemStore::insert(const Message& message, Date lastModified) {
  // Taking out the old version first subtracts its size and moves the message to the end of the
  // list, where it counts as the newest.
  remove(message.uuid());
  auto kind = fmt::format("key: {} and original class name: {}", message.key(), message.originalClassName());
  entries_.push_back({message.uuid(), std::move(kind), archiveOf(message), lastModified});
  storeSize_ += entries_.back().payload.size();

  if (storeSize_ <= capacity) {
    logger.logDebug("Won't purge message store, store total size ({}) <= limit: {}", storeSize_, capacity);
  }
  // The new message itself is not exempt: one that is larger than the whole capacity empties the
  // store. The loop ends because an empty list has size 0.
  while (storeSize_ > capacity) {
    const auto& oldest = entries_.front();
    logger.logDebug(
        "Removing message with UUID:{} {} (that was last modified at {}) as the message store is too big ({}). If "
        "this message was intended for submission, data loss has occurred.",
        oldest.uuid, oldest.kind, oldest.lastModified, storeSize_);
    // The argument views a string inside the entry that is about to be erased. `remove` therefore
    // must not read it after the erase.
    remove(oldest.uuid);
  }
}

bool RSMessageTelemStore::remove(std::string_view uuid) {
  const auto entry = std::ranges::find(entries_, uuid, &Entry::uuid);
  if (entry == entries_.end()) return false;
  // The size has to be read before the erase destroys the entry.
  storeSize_ -= entry->payload.size();
  entries_.erase(entry);
  return true;
}

void RSMessageTelemStore::removeAll() {
  entries_.clear();
  storeSize_ = 0;
}

}  // namespace radiostatd
