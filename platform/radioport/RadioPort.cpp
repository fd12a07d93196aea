/*
 * Carries each call of a process to the machine's radio and turns a missing answer into a status
 * or an empty result. The public methods pack their arguments and go through `ask`, which picks
 * the back end and blocks for the answer. `open` chooses that back end once, under `isOpen_`,
 * before `current` hands out the port. The `RadioFront` is shared with the session or connection
 * and gets only a weak pointer back to the port, so the two do not keep each other alive.
 */
#include "platform/radioport/RadioPort.h"

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/EdgeFaults.h"
#include "platform/queue/Random.h"
#include "platform/queue/WaitForResult.h"
#include "platform/radioport/LocalRadio.h"
#include "platform/radioport/RadioConnection.h"
#include "platform/radioport/RadioFront.h"

void platform::drvbus::startDrivers() { radioport::RadioPort::current(); }

namespace platform::radioport {

RadioPort::RadioPort() : process_{Process::current()}, front_{std::make_shared<RadioFront>()} {}

RadioPort::~RadioPort() = default;

RadioPort& RadioPort::current() {
  struct Owner {
    // `open` needs `weak_from_this`, which yields an empty pointer unless a `shared_ptr` owns the
    // port.
    const std::shared_ptr<RadioPort> port = std::make_shared<RadioPort>();
  };
  auto& port = *Process::current().the<Owner>().port;
  // Opening waits for another thread, which may need a singleton of the process, so the constructor cannot do it.
  std::call_once(port.isOpen_, &RadioPort::open, &port);
  return port;
}

template <auto method, class... Argument>
auto RadioPort::ask(Argument&&... argument) {
  using Result = msgport::detail::ResultOf<method>;
  using Answer = msgport::Answer<Result>;

  // The local branch fills this through a reference, so a session has to reply before its method
  // returns.
  std::optional<Answer> answer;
  if (process_.hasEnded()) {
    // A killed process sends nothing more, not even from its destructors.
  } else if (localSession_) {
    (*localSession_.*method)(std::forward<Argument>(argument)..., [&](Answer given) { answer = std::move(given); });
  } else if (const auto connection = connection_ ? connection_->attached() : nullptr) {
    // The wait ends after `answerLimit` even if the radio never replies; `answer` is then empty
    // and the connection is invalidated.
    answer = waitForResult<Answer>(RadioConnection::answerLimit, [&](auto done) {
      connection->template call<method>(std::forward<Argument>(argument)..., done);
    });
    if (!answer) connection->invalidate();
  }
  // An answer that holds something other than a `Result` counts as none, just like a missing back
  // end or a timeout.
  auto* result = answer ? std::get_if<Result>(&*answer) : nullptr;
  return result != nullptr ? std::optional<Result>{std::move(*result)} : std::nullopt;
}

// Runs inside `call_once`, so other threads wait in `current` until it returns, and calling
// `current` from here on the same thread would deadlock.
void RadioPort::open() {
  front_->setPort(weak_from_this());
  // A local radio wins over a connection. A simulated world without one gets no back end, and
  // `ask` then returns none.
  if (const auto& openSession = LocalRadio::current().openSession) {
    localSession_ = openSession(front_);
    localSession_->attach([&](msgport::Answer<InterfaceTable> table) { front_->interfaces(std::get<0>(table)); });
  } else if (!World::current().isSimulated()) {
    connection_ = std::make_shared<RadioConnection>(front_);
    connection_->start();
  }
}

RadioPort::Outcome RadioPort::request(Role role, drvbus::Request number, Direction direction, std::int32_t value,
                                      ByteView input, MutableBytes output, std::uint32_t userClient) {
  // The delay stays below the answer limit: a limit of 5000 ms would give 0 to 4999 ms.
  if (EdgeFaults::strikes(EdgeFault::driverRequestIsLate)) {
    sleepFor(1ms * (randomInFullRange<std::uint32_t>() % RadioConnection::answerLimit.milliseconds()));
  }
  if (EdgeFaults::strikes(EdgeFault::driverRequestIsRefused)) {
    return {.status = randomInFullRange<std::uint8_t>() % 2 == 0 ? errors::busy : errors::inputOutput, .value = value};
  }
  // A caller's buffer may be larger than any record.
  input = input.first(std::min(input.size(), largestRequest));
  // The limit is applied before the cast, so a huge buffer cannot wrap to a small capacity.
  const auto capacity = static_cast<std::uint32_t>(std::min(output.size(), largestRequest));
  const auto result = ask<&RadioProtocol::request>(
      RequestCall{role, number, direction, value, crypto::SecretBytes{input}, capacity, userClient});
  if (!result) return {.status = errors::deviceNotConfigured, .value = value};
  // Unlike the refusal above, this strikes after the radio has answered, so the request may have
  // taken effect although the caller sees a timeout.
  if (EdgeFaults::strikes(EdgeFault::driverAnswerIsLost)) return {.status = errors::timedOut, .value = value};
  return {result->status, result->value, copyPrefix(output, result->output)};
}

std::int32_t RadioPort::control(std::uint32_t code, ByteView argument) {
  return ask<&RadioProtocol::control>(code, copyOf(argument)).value_or(errors::deviceNotConfigured);
}

std::int32_t RadioPort::changeNeighbor(const net::NeighborMessage& message) {
  return ask<&RadioProtocol::changeNeighbor>(copyOf(bytesOf(message))).value_or(errors::deviceNotConfigured);
}

std::optional<std::vector<NetworkInRange>> RadioPort::scan() { return ask<&RadioProtocol::scan>(); }

std::int32_t RadioPort::join(std::string_view ssid, std::string_view password) {
  return ask<&RadioProtocol::join>(copyOf(asBytes(ssid)), crypto::SecretBytes{asBytes(password)})
      .value_or(errors::deviceNotConfigured);
}

std::int32_t RadioPort::leave() { return ask<&RadioProtocol::leave>().value_or(errors::deviceNotConfigured); }

std::int32_t RadioPort::holdStationOff(bool isHeld) {
  // The wish is recorded on the connection before the call, and stays there even if the call gets
  // no answer.
  if (connection_) connection_->isHoldingStationOff = isHeld;
  return ask<&RadioProtocol::holdStationOff>(isHeld).value_or(errors::deviceNotConfigured);
}

// False can also mean that the radio is away.
bool RadioPort::isStationHeld() { return ask<&RadioProtocol::isStationHeld>().value_or(false); }

std::optional<JoinedNetwork> RadioPort::joinedNetwork() {
  const auto answer = ask<&RadioProtocol::joinedNetwork>();
  // Flattens two optionals, so an absent radio and a station without a network look the same to
  // the caller.
  return answer ? *answer : std::nullopt;
}

std::int32_t RadioPort::authenticate(const EAPCredentials& credentials) {
  return ask<&RadioProtocol::authenticate>(credentials).value_or(errors::deviceNotConfigured);
}

Enrollment RadioPort::enroll(std::string_view pin) {
  return ask<&RadioProtocol::enroll>(crypto::SecretBytes{asBytes(pin)})
      .value_or(Enrollment{errors::deviceNotConfigured});
}

}  // namespace platform::radioport
