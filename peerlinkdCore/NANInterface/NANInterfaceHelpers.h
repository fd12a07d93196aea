#pragma once

#include "PeerFabric/Driver/DriverEvent.h"

/// The objects to which the NAN interface passes some of its events, on the NAN queue. It works without any of them.
namespace peerlink {

/// Chooses the regulatory country.
class LocaleControls {
 public:
  virtual ~LocaleControls() = default;
  virtual void receivedPeerCountryCode(CountryCode code) = 0;
  /// The driver's country has changed, and the interface has cached it.
  virtual void handle(const CountryCodeChangedEvent& event) = 0;
};

/// Shares the radio's time between NAN and the infrastructure connection.
class NANInfraControls {
 public:
  virtual ~NANInfraControls() = default;
  /// An `InfraEvent` or a `ChannelChangeEvent`.
  virtual void handleEvent(const DriverEvent& event) = 0;
};

/// Sends action frames outside the discovery windows, for the supervision of datapaths.
class NANOutOfBandControls {
 public:
  virtual ~NANOutOfBandControls() = default;
  /// A transmit status, or the completion of a watchdog reset.
  virtual void handleEvent(const DriverEvent& event) = 0;
  /// NAN is switched off.
  virtual void reset() = 0;
};

}  // namespace peerlink
