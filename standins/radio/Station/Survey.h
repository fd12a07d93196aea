#pragma once

#include <deque>

#include "standins/radio/Chip/Chip.h"

namespace standins::radio {

/// A client and the number of its user client. All ioctls of a client are one reader.
using Reader = std::pair<ClientID, std::uint32_t>;

inline Reader readerOf(const Call& call) { return {call.client, call.userClient}; }

/// The records that come out of scans or queries, one of which runs at a time. A reader fetches them one by one after
/// the end, and only those of its latest request.
class FetchedResults {
 public:
  /// Begins with an empty list, which the caller fills.
  std::deque<ByteString>& begin(const Reader& reader) {
    std::erase_if(lists_, [&](const List& list) { return list.reader == reader; });
    if (lists_.size() == mostReaders) lists_.pop_front();
    latest_ = reader;
    return lists_.emplace_back(reader).left;
  }
  /// What has begun last runs until `end`, which the job calls.
  void runUntil(Chip::Job job) { job_ = std::move(job); }
  void end() { job_ = {}; }
  /// What has begun last was cut short.
  void discard() { begin(latest_); }
  bool isRunning() const { return static_cast<bool>(job_); }
  bool isRunningFor(const Reader& reader) const { return isRunning() && latest_ == reader; }

  std::int32_t answerWithNext(Call& call) {
    if (isRunningFor(readerOf(call))) return errors::busy;
    const auto list = std::ranges::find(lists_, readerOf(call), &List::reader);
    if (list == lists_.end() || list->left.empty()) return errors::inputOutput;
    const auto status = call.answer(list->left.front());
    if (status == 0) list->left.pop_front();
    return status;
  }

  void remove(ClientID client) {
    std::erase_if(lists_, [&](const List& list) { return list.reader.first == client; });
  }
  void interfaceRemoved(Role role) {
    if (role == Role::infrastructure) *this = {};
  }

 private:
  static constexpr std::size_t mostReaders = 64;  // Nobody tells when a reader goes without its results.

  struct List {
    Reader reader;
    std::deque<ByteString> left;
  };

  std::deque<List> lists_;  ///< The oldest request comes first.
  Reader latest_;
  Chip::Job job_;
};

}  // namespace standins::radio
