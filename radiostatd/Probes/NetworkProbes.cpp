/*
 * Sends pings and score requests and gathers the answers in shared tallies. A request raises
 * openQuestions_ under the lock before it goes out; its callback enters takeAnswer(), which
 * counts, lowers the number and wakes tallies().
 */
#include "radiostatd/Probes/NetworkProbes.h"

#include "frameworks/sigbase/NetworkSymptoms.h"
#include "radiostatd/Probes/LinkChecks.h"

namespace radiostatd {

NetworkProbes::NetworkProbes(std::uint64_t trapSample, std::uint64_t sampleCount)
    : tallies_{PingTally{trapSample}, ScoreTally{trapSample, sampleCount}} {}

void NetworkProbes::triggerDiagnosticPing(std::uint64_t sample, const std::optional<std::string>& captiveServer) {
  // This return comes before openQuestions_ is raised, so tallies() does not wait for a ping that
  // was not sent.
  if (!isWiFiInterfacePrimary())
    return logger.logError("WiFi interface not primary...aborting ping instance:{}", sample);

  std::unique_lock lock{mutex_};
  ++openQuestions_;
  auto requests = tallies_.pings.queue(sample, captiveServer);
  // A callback that ran at once on this thread would block in takeAnswer() if the lock were still
  // held.
  lock.unlock();
  const auto count = [sample](NetworkProbes& self, const auto& error, const auto& results) {
    self.takeAnswer([&] { self.tallies_.pings.count(sample, error, results); });
  };
  tracewise::TqClient{}.runDiagnostics(std::move(requests), weakly(weak_from_this(), count));
}

void NetworkProbes::fetchSymptomsScores(std::uint64_t sample) {
  std::unique_lock lock{mutex_};
  ++openQuestions_;
  lock.unlock();
  const auto count = [sample](NetworkProbes& self, std::int32_t status, const std::optional<Dictionary>& eventInfo) {
    self.takeAnswer([&] {
      // This leaves just the inner lambda; takeAnswer() still closes the question, so a failed
      // fetch does not hold up tallies().
      if (status != 0 || !eventInfo) return logger.logError("empty eventInfo, status {}", status);
      self.tallies_.scores.count(sample, *eventInfo);
    });
  };
  sigbase::symptoms::fetchScores(weakly(weak_from_this(), count));
}

NetworkProbes::Tallies NetworkProbes::tallies(TimeInterval patience) {
  std::unique_lock lock{mutex_};
  answered_.waitUntil(lock, now() + patience, [&] { return openQuestions_ == 0; });
  return tallies_;
}

void NetworkProbes::takeAnswer(const std::function<void()>& count) {
  const std::lock_guard lock{mutex_};
  count();
  --openQuestions_;
  answered_.notifyAll();
}

}  // namespace radiostatd
