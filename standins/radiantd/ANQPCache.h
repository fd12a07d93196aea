#pragma once

#include <deque>
#include <map>

#include "standins/radiantd/Join.h"
#include "standins/radiantd/PublishedState.h"
#include "standins/radiantd/RadioHandle.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// Asks Passpoint access points which operators they serve, one at a time, and publishes the answers. The daemon's own
/// queries come first, and users take turns.
class ANQPCache {
 public:
  static constexpr std::size_t mostAnswers = 64;

  ANQPCache(const SerialQueue& queue, PublishedState& published) : published_{published}, worker_{"anqp", queue} {}

  void query(const RdNetwork& network, TimeInterval maxAge, Completion done, Client client = {});
  /// Forgets the queries that are still to be made for a client that has gone.
  void cancel(const Client& client);
  /// Returns null if the access point has not answered.
  const RdANQPElements* find(const RdNetwork& network) const;

 private:
  struct Entry {
    RdANQPElements elements;
    TimePoint answeredAt;
  };

  struct Pending {
    RdNetwork network;
    Completion done;
    Client client;
  };

  void startNext();
  void finish(const RdNetwork& asked, const Value& answer);
  void store(RdANQPElements elements);
  /// Runs on the worker, and returns null if no answer comes.
  Value ask(const RdNetwork& network);

  PublishedState& published_;
  std::map<MACAddress, Entry> entries_;
  std::deque<Pending> pending_;
  std::optional<std::uint32_t> askingUser_;  ///< Absent while no query is under way.
  Worker worker_;
  RadioHandle handle_;  ///< It belongs to the worker.
  const SerialQueue eventQueue_{"morvanesys.radiantd.anqp.events"};
};

}  // namespace standins::radiantd
