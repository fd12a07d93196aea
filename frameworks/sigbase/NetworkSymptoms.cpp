#include "frameworks/sigbase/NetworkSymptoms.h"

#include "platform/base/Enumeration.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"
#include "platform/radioport/JoinedNetwork.h"
#include "platform/radioport/RadioPort.h"

namespace sigbase::symptoms {
namespace {

using platform::Dictionary, platform::radioport::AccessCategory;

struct ScoreQueue : platform::SerialQueue {
  ScoreQueue() : SerialQueue{"symptoms"} {}
};

/// The net score is the share of ordinary packets that are answered, and the data-stall score that of the worst access
/// category. Without DNS no connection begins, so both are 0.
Dictionary scoresOf(const platform::radioport::JoinedNetwork& network) {
  const auto score = [&](int lossPercent) { return network.dnsAnswers ? 100 - lossPercent : 0; };
  const auto servers = static_cast<int>(network.dnsServers.size());
  return {{netScore, score(network.packetLoss[platform::rawValue(AccessCategory::bestEffort)])},
          {telemInfo, Dictionary{{dnsTotal, servers},
                                 {dnsImpacted, network.dnsAnswers ? 0 : servers},
                                 {dataStallsScore, score(std::ranges::max(network.packetLoss))}}}};
}

}  // namespace

void fetchScores(Reply reply) {
  platform::Process::current().the<ScoreQueue>().async([reply = std::move(reply)] {
    const auto network = platform::radioport::RadioPort::current().joinedNetwork();
    if (!network) return reply(platform::errors::notConnected, std::nullopt);
    reply(0, scoresOf(*network));
  });
}

}  // namespace sigbase::symptoms
