#pragma once

#include <deque>

#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// A client and the number of its user client. All ioctls of a client are one reader.
using Reader = std::pair<ClientID, std::uint32_t>;

inline Reader readerOf(const Call& call) { return {call.client, call.userClient}; }

/// What scans, ANQP queries and ranging runs have in common: they take a while, and bring records. One run of a kind
/// goes on at a time. A reader fetches the records one by one after the end, and only those of its latest request.
class Survey : public Subject {
 public:
  explicit Survey(Chip& chip) : chip_{chip} {}

  /// Whoever waits for a run hears at once that it has been cut short.
  void conditionsChanged() override {
    if (isRunning() && !chip_.isPowered()) finish();
  }
  void interfaceRemoved(Role role) override {
    if (role != Role::infrastructure) return;
    lists_.clear();
    run_ = {};
  }
  void clientRemoved(ClientID client) override {
    std::erase_if(lists_, [&](const List& list) { return list.reader.first == client; });
  }

 protected:
  /// Posts the event that tells of the end. The radio may have no power any more.
  virtual void reportEnd() = 0;

  /// Begins with an empty list, which the caller fills.
  std::deque<ByteString>& begin(const Reader& reader) {
    std::erase_if(lists_, [&](const List& list) { return list.reader == reader; });
    if (lists_.size() == mostReaders) lists_.pop_front();
    latest_ = reader;
    return lists_.emplace_back(reader).left;
  }
  void runFor(TimeInterval duration) {
    run_ = chip_.after(duration, [this] { finish(); });
  }
  void finish() {
    reportEnd();
    run_ = {};
  }
  /// What has begun last brings nothing.
  void discard() { begin(latest_); }
  bool isRunning() const { return static_cast<bool>(run_); }
  bool isRunningFor(const Reader& reader) const { return isRunning() && latest_ == reader; }

  std::int32_t answerWithNext(Call& call) {
    if (isRunningFor(readerOf(call))) return errors::busy;
    const auto list = std::ranges::find(lists_, readerOf(call), &List::reader);
    if (list == lists_.end() || list->left.empty()) return errors::inputOutput;
    const auto status = call.answer(list->left.front());
    if (status == 0) list->left.pop_front();
    return status;
  }

  Chip& chip_;

 private:
  static constexpr std::size_t mostReaders = 64;  // Nobody tells when a reader goes without its results.

  struct List {
    Reader reader;
    std::deque<ByteString> left;
  };

  std::deque<List> lists_;  ///< The oldest request comes first.
  Reader latest_;
  Chip::Job run_;
};

}  // namespace standins::radio
