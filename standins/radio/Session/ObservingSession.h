#pragma once

#include "platform/radioport/RadioProtocol.h"
#include "standins/radio/Base/Names.h"

namespace standins::radio {

/// Tells a process which network is joined, and nothing else. The process sees no interface and gets no event.
class ObservingSession final : public radioport::RadioProtocol {
 public:
  explicit ObservingSession(std::unique_ptr<RadioProtocol> session) : session_{std::move(session)} {}

  void attach(Reply<radioport::InterfaceTable> reply) override { reply({}); }
  void joinedNetwork(Reply<std::optional<radioport::JoinedNetwork>> reply) override {
    session_->joinedNetwork(std::move(reply));
  }

  // A reply that is dropped fails its caller.
  void request(const radioport::RequestCall&, Reply<radioport::RequestResult>) override {}
  void control(std::uint32_t, ByteString, Reply<std::int32_t>) override {}
  void changeNeighbor(const ByteString&, Reply<std::int32_t>) override {}
  void scan(Reply<std::vector<radioport::NetworkInRange>>) override {}
  void join(const ByteString&, const crypto::SecretBytes&, Reply<std::int32_t>) override {}
  void leave(Reply<std::int32_t>) override {}
  void holdStationOff(bool, Reply<std::int32_t>) override {}
  void isStationHeld(Reply<bool>) override {}
  void authenticate(const radioport::EAPCredentials&, Reply<std::int32_t>) override {}
  void enroll(const crypto::SecretBytes&, Reply<radioport::Enrollment>) override {}

 private:
  const std::unique_ptr<RadioProtocol> session_;
};

}  // namespace standins::radio
