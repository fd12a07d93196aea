#pragma once

#include "platform/radioport/RadioProtocol.h"
#include "standins/radio/Chip/RequestTable.h"

namespace standins::radio {

class Chip;
class Station;

/// Answers the calls of one process, whether they come directly or over a connection, and takes their arguments as
/// hostile. When the process goes, so does its session; the chip keeps what the process has set up.
class ClientSession final : public radioport::RadioProtocol {
 public:
  ClientSession(Chip& chip, Station& station, std::shared_ptr<radioport::RadioObserver> observer);
  ~ClientSession() override;

  void attach(Reply<radioport::InterfaceTable> reply) override;
  void request(const radioport::RequestCall& call, Reply<radioport::RequestResult> reply) override;
  void control(std::uint32_t code, ByteString argument, Reply<std::int32_t> reply) override;
  void changeNeighbor(const ByteString& message, Reply<std::int32_t> reply) override;
  void scan(Reply<std::vector<radioport::NetworkInRange>> reply) override;
  void join(const ByteString& ssid, const crypto::SecretBytes& password, Reply<std::int32_t> reply) override;
  void leave(Reply<std::int32_t> reply) override;
  void holdStationOff(bool isHeld, Reply<std::int32_t> reply) override;
  void isStationHeld(Reply<bool> reply) override;
  void joinedNetwork(Reply<std::optional<radioport::JoinedNetwork>> reply) override;
  void authenticate(const radioport::EAPCredentials& credentials, Reply<std::int32_t> reply) override;
  void enroll(const crypto::SecretBytes& pin, Reply<radioport::Enrollment> reply) override;

 private:
  Chip& chip_;
  Station& station_;
  const std::shared_ptr<radioport::RadioObserver> observer_;
  const ClientID id_;
};

}  // namespace standins::radio
