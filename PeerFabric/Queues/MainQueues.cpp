/*
 * Holds the three main queues and picks one by name, by caller or by interface role. Every
 * accessor goes through `mainQueues()`, which asks the current process for its set, so the answer
 * depends on the process in which the call is made.
 */
#include "PeerFabric/Queues/MainQueues.h"

#include "platform/base/Fatal.h"
#include "platform/queue/Process.h"

namespace peerlink {
namespace {

struct MainQueues {
  SerialQueue p2p{"peerlinkd.p2p-main"};
  SerialQueue nan{"peerlinkd.nan-main"};
  SerialQueue fennel{"peerlinkd.fennel-main"};
};

const MainQueues& mainQueues() { return platform::Process::current().the<MainQueues>(); }

}  // namespace

const SerialQueue& p2pMain() { return mainQueues().p2p; }
const SerialQueue& nanMain() { return mainQueues().nan; }
const SerialQueue& fennelMain() { return mainQueues().fennel; }

const SerialQueue& currentMainQueue() {
  for (const auto* queue : {&p2pMain(), &nanMain(), &fennelMain()}) {
    if (queue->isCurrent()) return *queue;
  }
  // There is no queue to return here, so a call from any other queue is a fatal error.
  platform::fatal("not on one of the main queues");
}

const SerialQueue& mainQueueForRole(WiFiInterfaceRole role) {
  switch (role) {
    case WiFiInterfaceRole::nanManagement:
    case WiFiInterfaceRole::nanData:
      return nanMain();
    case WiFiInterfaceRole::fennel:
      return fennelMain();
    // These roles belong to neither link and fall through to p2p-main. Without a `default`,
    // compilers can warn when a new role is not listed.
    case WiFiInterfaceRole::infrastructure:
    case WiFiInterfaceRole::lowLatency:
      break;
  }
  return p2pMain();
}

}  // namespace peerlink
