#pragma once

#include <deque>

#include "standins/radiantd/Join.h"

namespace standins::radiantd {

/// Requests that the radio serves one at a time. The daemon's own come first, and then users take turns.
template <class Request, class Done>
class RequestQueue {
 public:
  struct Entry {
    Request request;
    Done done;
    JoinTicket ticket;  ///< It names the client, and the join if the request is for one.
  };

  /// `start` must lead to a call of `finish`.
  explicit RequestQueue(std::function<void(const Request&)> start) : start_{std::move(start)} {}

  void add(Entry entry) {
    waiting_.push_back(std::move(entry));
    if (!servedUser_) startNext();
  }

  /// Forgets the requests that nobody waits for any more.
  void cancelIf(const std::function<bool(const JoinTicket&)>& isMeant) {
    std::erase_if(waiting_, [&](const Entry& entry) { return isMeant(entry.ticket); });
  }

  /// The request under way has ended. This answers all that it has served, and starts the next.
  void finish(auto isServed, auto answer) {
    std::deque<Entry> served;
    for (auto& entry : std::exchange(waiting_, {})) {
      (isServed(entry.request) ? served : waiting_).push_back(std::move(entry));
    }
    for (const auto& entry : served) answer(entry);
    startNext();
  }

 private:
  void startNext() {
    std::ranges::stable_sort(waiting_, {}, [&](const Entry& entry) {
      const auto& client = entry.ticket.client;
      return client == Client{} ? 0 : client.userID != servedUser_ ? 1 : 2;
    });
    servedUser_.reset();
    if (waiting_.empty()) return;
    servedUser_ = waiting_.front().ticket.client.userID;
    start_(waiting_.front().request);
  }

  const std::function<void(const Request&)> start_;
  std::deque<Entry> waiting_;                ///< The request under way is among them until it ends.
  std::optional<std::uint32_t> servedUser_;  ///< Absent while no request is under way.
};

}  // namespace standins::radiantd
