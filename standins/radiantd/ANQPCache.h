#pragma once

#include <map>

#include "standins/radiantd/PublishedState.h"
#include "standins/radiantd/RadioHandle.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// Asks Passpoint access points which operators they serve, and publishes the answers.
class ANQPCache {
 public:
  ANQPCache(const SerialQueue& queue, PublishedState& published) : published_{published}, worker_{"anqp", queue} {}

  void query(const RdNetwork& network, TimeInterval maxAge, Completion done);
  /// Returns null if the access point has not answered.
  const RdANQPElements* find(const RdNetwork& network) const;

 private:
  struct Entry {
    RdANQPElements elements;
    TimePoint answeredAt;
  };

  void store(RdANQPElements elements);
  /// Runs on the worker, and returns null if no answer comes.
  Value ask(const RdNetwork& network);

  PublishedState& published_;
  std::map<MACAddress, Entry> entries_;
  Worker worker_;
  RadioHandle handle_;  ///< It belongs to the worker.
  const SerialQueue eventQueue_{"morvanesys.radiantd.anqp.events"};
};

}  // namespace standins::radiantd
