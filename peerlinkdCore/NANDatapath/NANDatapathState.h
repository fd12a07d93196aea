#pragma once

#include "PeerFabric/Base.h"

namespace peerlink::NANDatapath {

/// The life cycle of one end of a NAN datapath (NDP).
///
///     initiator:  initialized -> requested -> responseWait (<-> confirming) -> established
///     responder:  requestReceived -> responding (-> confirmationWait) -> established
///
/// A chip reset at either end leads to the waiting state of that side, from which the handshake is run again. Both
/// sides end through `terminating`, or at once when the driver no longer holds the datapath.
enum class State {
  // The initiator's states.
  initialized,       ///< No request has gone out, because another datapath with the peer is negotiating.
  waitingToRequest,  ///< A reset has destroyed the datapath, or the driver was busy. The request will be repeated.
  requested,         ///< The driver has taken the request.
  responseWait,      ///< The peer has the last frame of ours. The driver has yet to report the datapath established.
  confirming,        ///< The driver has taken the confirmation that it asked for.

  // The responder's states.
  requestReceived,       ///< The answer is chosen, and is sent when the driver asks for it.
  responding,            ///< The driver has taken the response.
  confirmationWait,      ///< The peer has the response.
  waitingToReestablish,  ///< A reset has destroyed the datapath. The initiator is expected to request it again.

  // The states of both.
  established,  ///< The datapath carries traffic.
  terminating,  ///< The driver has been asked to end the datapath and has not confirmed it yet.
  ended,        ///< The clients have been told, and the engine has dropped the datapath.
};

inline constexpr Case<State> stateCases[] = {
    {State::initialized, "Initialized"},
    {State::waitingToRequest, "Waiting To Request"},
    {State::requested, "Requested"},
    {State::responseWait, "Response Wait"},
    {State::confirming, "Confirming"},
    {State::requestReceived, "Request Received"},
    {State::responding, "Responding"},
    {State::confirmationWait, "Confirmation Wait"},
    {State::waitingToReestablish, "Waiting To Reestablish"},
    {State::established, "Established"},
    {State::terminating, "Terminating"},
    {State::ended, "Ended"},
};
constexpr auto& cases(State) { return stateCases; }

/// How far a datapath has come in a given state. Only `NANDatapathTable` knows whether the driver still holds it.
enum class Phase { absent, handshake, established, teardown };

struct StateTraits {
  Phase phase = Phase::absent;
  TimeInterval limit;  ///< The monitor acts when the state has lasted longer than this.
};

StateTraits traitsOf(State state);

}  // namespace peerlink::NANDatapath
