#include "peerlinkdCore/NANDatapath/NANDatapathState.h"

#include "PeerFabric/NAN/NANTimeouts.h"

namespace peerlink::NANDatapath {

StateTraits traitsOf(State state) {
  switch (state) {
    case State::initialized:
      return {.phase = Phase::absent, .limit = 0s};
    case State::waitingToRequest:
      return {.phase = Phase::absent, .limit = 2s};
    case State::requested:
      return {.phase = Phase::handshake, .limit = 10s};
    case State::responseWait:
      return {.phase = Phase::handshake, .limit = 10s};
    case State::confirming:
      return {.phase = Phase::handshake, .limit = 10s};
    case State::requestReceived:
      return {.phase = Phase::handshake, .limit = 10s};
    case State::responding:
      return {.phase = Phase::handshake, .limit = 15s};
    case State::confirmationWait:
      return {.phase = Phase::handshake, .limit = 10s};
    case State::waitingToReestablish:
      return {.phase = Phase::absent, .limit = 10s};
    case State::established:
      return {.phase = Phase::established, .limit = setupTimeout};
    case State::terminating:
      return {.phase = Phase::teardown, .limit = terminationTimeout};
    case State::ended:
      break;
  }
  return {.phase = Phase::absent, .limit = TimeInterval::never()};
}

}  // namespace peerlink::NANDatapath
