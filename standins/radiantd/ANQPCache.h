#pragma once

#include <map>

#include "standins/radiantd/PublishedState.h"
#include "standins/radiantd/RadioHandle.h"
#include "standins/radiantd/RequestQueue.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// Asks Passpoint access points which operators they serve, and publishes the answers.
class ANQPCache {
 public:
  static constexpr std::size_t mostAnswers = 64;

  ANQPCache(const SerialQueue& queue, PublishedState& published) : published_{published}, worker_{"anqp", queue} {}

  void query(const RdNetwork& network, TimeInterval maxAge, Completion done, Client client = {});
  /// Forgets the queries that are still to be made for a client that has gone.
  void cancel(const Client& client) {
    requests_.cancelIf([&](const JoinTicket& ticket) { return ticket.client == client; });
  }
  /// Returns null if the access point has not answered.
  const RdANQPElements* find(const RdNetwork& network) const;

 private:
  struct Entry {
    RdANQPElements elements;
    TimePoint answeredAt;
  };

  void start(const RdNetwork& network);
  void finish(const RdNetwork& asked, const Value& answer);
  void store(RdANQPElements elements);
  /// Runs on the worker, and returns null if no answer comes.
  Value ask(const RdNetwork& network);

  PublishedState& published_;
  std::map<MACAddress, Entry> entries_;
  RequestQueue<RdNetwork, Completion> requests_{std::bind_front(&ANQPCache::start, this)};
  Worker worker_;
  RadioHandle handle_;  ///< It belongs to the worker.
  const SerialQueue eventQueue_{"morvanesys.radiantd.anqp.events"};
};

}  // namespace standins::radiantd
