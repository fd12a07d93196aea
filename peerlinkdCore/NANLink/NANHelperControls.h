#pragma once

#include "PeerFabric/Channels/CountryCode.h"

/// The optional helpers to which the NAN interface passes some of its events, on the NAN queue.
namespace peerlink {

class DriverEvent;
struct CountryCodeChangedEvent;

/// Chooses the regulatory country.
class LocaleControls {
 public:
  virtual ~LocaleControls() = default;
  virtual void receivedPeerCountryCode(CountryCode code) = 0;
  /// The interface calls this after it has cached the driver's new country.
  virtual void handle(const CountryCodeChangedEvent& event) = 0;
};

/// Shares the radio's time between NAN and the infrastructure connection.
class NANInfraControls {
 public:
  virtual ~NANInfraControls() = default;
  /// The event is an `InfraEvent` or a `ChannelChangeEvent`.
  virtual void handleEvent(const DriverEvent& event) = 0;
};

}  // namespace peerlink
