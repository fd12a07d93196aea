#pragma once

#include "platform/msgport/Reply.h"
#include "platform/radioport/JoinedNetwork.h"
#include "platform/radioport/RadioMessages.h"

namespace platform::radioport {

inline constexpr std::string_view radioServiceName = "morvanesys.radio";
/// The radio admits root, its own user and the programs that have this entitlement.
inline constexpr std::string_view radioEntitlement = "morvanesys.radio";
/// A program with this one learns which network is joined, and nothing else. Every user may run such a program.
inline constexpr std::string_view radioObservingEntitlement = "morvanesys.radio.observe";
/// The radio posts this notice when it has begun to listen.
inline constexpr std::string_view radioStartedNotice = "morvanesys.radio.started";

/// What a process asks of the machine's radio. The radio answers each call before it returns, and the tables and
/// events that a call causes reach the process before the answer does. Statuses are 0 or one of `errors`.
///
/// To add a call, declare it here, answer it in the radio's `ClientSession` and give `RadioPort` a method for it.
struct RadioProtocol {
  static constexpr std::string_view protocolName = "Radio";
  template <class Result>
  using Reply = msgport::Reply<Result>;

  virtual ~RadioProtocol() = default;

  /// Answers with the current table. From then on the radio calls the process's `RadioObserver`.
  virtual void attach(Reply<InterfaceTable> reply) = 0;

  /// A change is in force when it is answered, which must be within 5 s. What a radio lacks, it refuses with
  /// `operationNotSupported`, because callers repeat what was refused with `busy`.
  virtual void request(const RequestCall& call, Reply<RequestResult> reply) = 0;
  /// Performs one of `net::ioctls`.
  virtual void control(std::uint32_t code, ByteString argument, Reply<std::int32_t> reply) = 0;
  /// Takes the bytes of a `net::NeighborMessage`.
  virtual void changeNeighbor(const ByteString& message, Reply<std::int32_t> reply) = 0;

  // These six stand in for the manager of the infrastructure link.
  virtual void scan(Reply<std::vector<NetworkInRange>> reply) = 0;
  virtual void join(const ByteString& ssid, const crypto::SecretBytes& password, Reply<std::int32_t> reply) = 0;
  virtual void leave(Reply<std::int32_t> reply) = 0;
  /// A network that is left while any process holds the station off is joined again when the last hold ends. A hold
  /// ends with its process.
  virtual void holdStationOff(bool isHeld, Reply<std::int32_t> reply) = 0;
  /// `Event::interfaceStateChanged` tells of a change in these two answers that is no change of the link.
  virtual void isStationHeld(Reply<bool> reply) = 0;
  virtual void joinedNetwork(Reply<std::optional<JoinedNetwork>> reply) = 0;

  // These two stand in for the EAP frames that a supplicant exchanges with the access point after the association.
  /// Runs 802.1X. The status is 0, `notConnected` or `accessDenied`, after which the station may try again.
  virtual void authenticate(const EAPCredentials& credentials, Reply<std::int32_t> reply) = 0;
  /// Runs WPS, with an empty PIN for the push button. The status is `notConnected`, `accessDenied`, `busy` while the
  /// access point waits for its user to enter a PIN, or 0, after which the access point ends the link.
  virtual void enroll(const crypto::SecretBytes& pin, Reply<Enrollment> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(RadioProtocol, (),
                      (attach, request, control, changeNeighbor, scan, join, leave, holdStationOff, isStationHeld,
                       joinedNetwork, authenticate, enroll))

/// What the radio tells a process. The radio may hold its lock meanwhile, so no method waits or calls the radio.
struct RadioObserver {
  static constexpr std::string_view protocolName = "RadioObserver";

  virtual ~RadioObserver() = default;

  /// Brings the whole table after each change.
  virtual void interfaces(const InterfaceTable& table) = 0;
  virtual void event(Role role, drvbus::Event code, const ByteString& payload) = 0;
};
BOOST_DESCRIBE_STRUCT(RadioObserver, (), (interfaces, event))

}  // namespace platform::radioport
