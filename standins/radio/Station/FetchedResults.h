#pragma once

#include <deque>

#include "standins/radio/Chip/RequestTable.h"

namespace standins::radio {

/// A client and the number of its user client. All ioctls of a client are one reader.
using Reader = std::pair<ClientID, std::uint32_t>;

inline Reader readerOf(const Call& call) { return {call.client, call.userClient}; }

/// The records that came out of scans or queries, which each reader fetches one by one. It has only those of its latest
/// request.
class FetchedResults {
 public:
  /// Begins with an empty list, which the caller fills.
  std::deque<ByteString>& begin(const Reader& reader) {
    std::erase_if(lists_, [&](const List& list) { return list.reader == reader; });
    if (lists_.size() == mostReaders) lists_.pop_front();
    return lists_.emplace_back(reader).left;
  }

  std::int32_t answerWithNext(Call& call) {
    const auto list = std::ranges::find(lists_, readerOf(call), &List::reader);
    if (list == lists_.end() || list->left.empty()) return errors::inputOutput;
    const auto status = call.answer(list->left.front());
    if (status == 0) list->left.pop_front();
    return status;
  }

  void remove(ClientID client) {
    std::erase_if(lists_, [&](const List& list) { return list.reader.first == client; });
  }
  void clear() { lists_.clear(); }

 private:
  static constexpr std::size_t mostReaders = 64;  // Nobody tells when a reader goes without its results.

  struct List {
    Reader reader;
    std::deque<ByteString> left;
  };

  std::deque<List> lists_;  ///< The oldest request comes first.
};

}  // namespace standins::radio
