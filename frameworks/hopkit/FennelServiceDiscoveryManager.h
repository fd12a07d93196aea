#pragma once

#include "frameworks/hopkit/ResponderConnection.h"

namespace hopkit {

/// Registers and reserves traffic on the Fennel link, and suspends that link. The daemon gives back whatever is still
/// held when this object is destroyed. Any thread may call. Handlers and completions run on the given queue; once the
/// object is destroyed on that queue, no handler is called again, but each completion still runs once.
///
///     FennelServiceDiscoveryManager traffic{queue, {.invalidated = [&](const auto&) { stream.stop(); }}};
///     traffic.setTrafficRegistration({.uniqueIdentifier = services::tandem, .peerAddress = peer},
///                                    [&](const auto& error) { error ? complain(*error) : stream.start(); });
///
/// Holds are counted, so each needs its own release. There are two exceptions: a registration that is set again with
/// other options or channels only changes them, and a Vidcast registration may be repeated freely.
class FennelServiceDiscoveryManager {
 public:
  using Configuration = FennelTrafficRegistrationConfiguration;
  /// A completion receives no error on success. Otherwise it receives a conflict with another service
  /// (`conflictErrorDomain`), the driver's status (`posixErrorDomain`) or a `PeerlinkError`, which is
  /// `invalidConnection` if the daemon is unreachable. It may be empty.
  using Completion = std::function<void(std::optional<platform::ErrorObject>)>;

  /// Each handler may be left out.
  struct Handlers {
    /// The daemon has ended a registration, for example because its peer stayed away.
    std::function<void(const Configuration&)> invalidated;
    /// The daemon has gone, and all holds with it. The next call connects anew.
    std::function<void(const Error&)> lost;
  };

  explicit FennelServiceDiscoveryManager(platform::SerialQueue queue, Handlers handlers = {});

  void setTrafficRegistration(Configuration configuration, Completion completion = {});
  void clearTrafficRegistration(Configuration configuration, Completion completion = {});

  /// A reservation keeps conflicting services away until the service knows its peer. It must name no peer itself.
  void reserveTrafficRegistrations(Configuration configuration, Completion completion = {});
  void unreserveTrafficRegistrations(Configuration configuration, Completion completion = {});

  /// The link stays suspended until every client that has suspended it has resumed it.
  void suspendFennel(Completion completion = {});
  void resumeFennel(Completion completion = {});

 private:
  const std::shared_ptr<const Handlers> handlers_;  // The connection outlives this object, and holds them weakly.
  ResponderConnection responder_;
};

}  // namespace hopkit
