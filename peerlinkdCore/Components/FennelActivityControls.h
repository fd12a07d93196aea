#pragma once

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "frameworks/hopkit/PeerlinkSPITransactionType.h"

namespace peerlink {

/// What the activity coordinator asks of the Fennel interface, always on the Fennel queue. Each call may throw
/// `WiFiError`: a conflict with a service in force, or the driver's refusal. Registrations and reservations are told
/// apart by service and peer alone.
class FennelActivityControls {
 public:
  using Registration = hopkit::FennelTrafficRegistrationConfiguration;

  virtual ~FennelActivityControls() = default;

  virtual void reserveTrafficRegistrations(const Registration& reservation) = 0;
  virtual void unreserveTrafficRegistrations(const Registration& reservation) = 0;
  virtual void setTrafficRegistration(const Registration& registration) = 0;
  /// Gives a registration that is in force new options.
  virtual void updateTrafficRegistration(const Registration& registration) = 0;
  virtual void clearTrafficRegistration(const Registration& registration) = 0;
  virtual void beginTransaction(hopkit::PeerlinkSPITransactionType type) = 0;
  virtual void endTransaction(hopkit::PeerlinkSPITransactionType type) = 0;
  virtual void suspend() = 0;
  virtual void resume() = 0;
};

}  // namespace peerlink
