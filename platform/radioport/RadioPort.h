#pragma once

#include <mutex>

#include "platform/net/Stack.h"
#include "platform/radioport/RadioMessages.h"

namespace platform {
class Process;
}

namespace platform::radioport {

class RadioConnection;
class RadioFront;
struct JoinedNetwork;
struct RadioProtocol;

/// The way from this process to the machine's radio. It has two back ends: a `LocalRadio` is called directly, and the
/// radio's own program through a `RadioConnection`. There is no private radio to fall back on, which would split a
/// machine unnoticed.
///
/// Any thread may call, and each call blocks until it is answered. Statuses are 0 or one of `errors`; while the radio
/// is away they are `errors::deviceNotConfigured`.
class RadioPort final : public net::InterfaceOwner, public std::enable_shared_from_this<RadioPort> {
 public:
  RadioPort();
  ~RadioPort() override;

  /// The first call in a process connects, and fills the registry and the network stack if the radio is there.
  static RadioPort& current();

  /// What `request` tells besides the bytes that it has written to `output`.
  struct Outcome {
    std::int32_t status = 0;
    std::int32_t value = 0;
    std::size_t outputSize = 0;
  };
  /// `output` may be the memory of `input`. A request of a user client gives that one's number.
  Outcome request(Role role, drvbus::Request number, Direction direction, std::int32_t value, ByteView input,
                  MutableBytes output, std::uint32_t userClient = 0);

  std::int32_t control(std::uint32_t code, ByteView argument) override;
  std::int32_t changeNeighbor(const net::NeighborMessage& message) override;

  /// Returns none while the radio is away.
  std::optional<std::vector<NetworkInRange>> scan();
  std::int32_t join(std::string_view ssid, std::string_view password);
  std::int32_t leave();
  std::int32_t holdStationOff(bool isHeld);
  bool isStationHeld();
  std::optional<JoinedNetwork> joinedNetwork();
  std::int32_t authenticate(const EAPCredentials& credentials);
  Enrollment enroll(std::string_view pin);

 private:
  void open();
  /// Returns the result of a call of `RadioProtocol`, or none while the radio is away.
  template <auto method, class... Argument>
  auto ask(Argument&&... argument);

  const Process& process_;
  std::once_flag isOpen_;
  const std::shared_ptr<RadioFront> front_;
  std::unique_ptr<RadioProtocol> localSession_;
  std::shared_ptr<RadioConnection> connection_;
};

}  // namespace platform::radioport
