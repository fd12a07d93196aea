#pragma once

#include "standins/radiantd/PublishedState.h"
#include "standins/radiantd/RadioHandle.h"
#include "standins/radiantd/RequestQueue.h"
#include "standins/radiantd/ScanCache.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// Makes the scans that clients and the daemon ask for, and publishes what they have heard.
class Scanner {
 public:
  using Done = UniqueFunction<void(Outcome, std::vector<RdNetwork>)>;

  Scanner(const SerialQueue& queue, PublishedState& published) : published_{published}, worker_{"scan", queue} {}

  /// The ticket names the client, and the join if the scan is for one.
  void scan(ScanRequest request, Done done, JoinTicket ticket = {});
  /// Forgets the scans that are still to be made and that nobody waits for any more.
  void cancelIf(const std::function<bool(const JoinTicket&)>& isMeant) { requests_.cancelIf(isMeant); }
  const ScanCache& cache() const { return cache_; }

  void radioWentOff();
  void machineWoke();

 private:
  struct Result {
    std::int32_t status = 0;
    std::vector<ScanCache::Entry> heard;
  };

  void start(ScanRequest request);
  void finish(const ScanRequest& made, Result result);
  void publish() { published_.publish({.scanCache = cache_.networks()}); }

  // These run on the worker.
  Result perform(const ScanRequest& request);
  void makePass(Value parameters, Result& result);

  PublishedState& published_;
  ScanCache cache_;
  RequestQueue<ScanRequest, Done> requests_{std::bind_front(&Scanner::start, this)};
  Worker worker_;
  RadioHandle handle_;  ///< It belongs to the worker.
};

}  // namespace standins::radiantd
