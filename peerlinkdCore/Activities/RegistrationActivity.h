#pragma once

#include "peerlinkdCore/Activities/Activity.h"

namespace peerlink {

/// A Fennel traffic registration. Its holders share one set of options, and a request with other options changes them
/// while the registration stays on.
class RegistrationActivity final : public Activity {
 public:
  using Activity::Activity;
  std::string description() const override;

  /// Tells the holders that they have lost the registration, and switches it off.
  void revoke();
  /// Does the same for a registration that the link has already given up.
  void endedByLink();

 private:
  LinkOperation linkOperation(bool isOn) override;
  void notifyHolders() const;
};

/// Tells a client that it no longer holds a registration. A client without the delegate for that is skipped.
void notifyInvalidatedTrafficRegistration(const hopkit::FennelTrafficRegistrationConfiguration& configuration,
                                          const MsgportSession& client);

}  // namespace peerlink
