#pragma once

#include <functional>
#include <list>

#include "frameworks/radiostat/Message.h"
#include "platform/value/Value.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// Keeps the messages that clients have left with the daemon, by UUID, until they are submitted. Above `capacity` the
/// ones that were written longest ago are dropped. It belongs to the engine's queue, and no call waits.
class RSMessageTelemStore {
 public:
  static constexpr std::size_t capacity = 500'000;  ///< In bytes of the messages' archives.

  /// `didChange` is called after each change that must be persisted.
  explicit RSMessageTelemStore(std::function<void()> didChange = [] {}) : didChange_{std::move(didChange)} {}
  RSMessageTelemStore(const RSMessageTelemStore&) = delete;

  /// Stores the message, or replaces the one with its UUID.
  void updateMessage(const Message& message);
  std::optional<Message> messageForUUID(std::string_view uuid) const;
  void messageWasSubmittedWithUUID(std::string_view uuid);
  void clearMessageStore();

  std::size_t storeSize() const { return storeSize_; }

  /// It holds arrays, dictionaries, data and dates.
  Value archived() const;
  /// Replaces the content with that of `archived()`. Entries that cannot be read are left out; false if there are any.
  bool restore(const Value& stored);

 private:
  struct Entry {
    std::string uuid;
    std::string kind;    ///< The key and the class name, for the log.
    ByteString payload;  ///< The message's archive.
    Date lastModified;
  };

  void insert(const Message& message, Date lastModified);
  /// False when there is no such message.
  bool remove(std::string_view uuid);
  void removeAll();

  const std::function<void()> didChange_;
  std::list<Entry> entries_;  ///< In the order of writing, which a clock that is set back does not disturb.
  std::size_t storeSize_ = 0;
};

/// The archive of a message, as the store and message files hold it.
ByteString archiveOf(const Message& message);
std::optional<Message> messageFromArchive(ByteView bytes);

}  // namespace radiostatd
