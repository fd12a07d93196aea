#pragma once

#include "peerlinkdCore/Activities/P2PActivityCoordinator.h"
#include "peerlinkdCore/Msgport/MsgportResponder.h"

namespace peerlink {

/// The base of the responders through which a client holds activities. It gives them all back when the client has gone.
class ActivityResponder : public MsgportResponder {
 public:
  /// Requests wait while a link is at work, so one client may have only this many unanswered.
  static constexpr std::size_t mostOpenRequests = 256;

  ActivityResponder(std::shared_ptr<MsgportSession> session, P2PActivityCoordinator& coordinator)
      : MsgportResponder{std::move(session)}, coordinator_{coordinator} {}

 protected:
  /// Gives the completion that answers a request. If the client has too many open, this answers with `refusal` and
  /// gives an empty completion.
  template <class Parameter, class Result>
  platform::UniqueFunction<void(Parameter)> admit(Reply<Result> reply, std::type_identity_t<Result> refusal) {
    if (*openRequests_ >= mostOpenRequests) {
      reply(std::move(refusal));
      return {};
    }
    ++*openRequests_;
    return [openRequests = openRequests_, reply = std::move(reply)](Parameter result) mutable {
      --*openRequests;
      reply(result);
    };
  }

  void clientHasGone() override { coordinator_.releaseAll(session()); }

  P2PActivityCoordinator& coordinator_;

 private:
  const std::shared_ptr<std::size_t> openRequests_ = std::make_shared<std::size_t>(0);
};

}  // namespace peerlink
