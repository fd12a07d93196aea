#pragma once

#include "peerlinkdCore/Activities/Activity.h"

/// The kinds of activity that are only switched on and off.
namespace peerlink {

/// While it is on, the Fennel link is suspended.
class SuspensionActivity final : public Activity {
 public:
  using Activity::Activity;
  std::string description() const override { return "suspension"; }

 private:
  LinkOperation linkOperation(bool isOn) override;
};

/// A service intends to register traffic, which keeps conflicting services away in the meantime.
class ReservationActivity final : public Activity {
 public:
  using Activity::Activity;
  std::string description() const override;

  hopkit::FennelTrafficRegistrationConfiguration configuration;  ///< It is that of the latest request to reserve.

 private:
  LinkOperation linkOperation(bool isOn) override;
};

/// NAN carries the transaction `infraRelayMACAddressInUse`, and Fennel all others.
class TransactionActivity final : public Activity {
 public:
  using Activity::Activity;
  std::string description() const override;

 private:
  LinkOperation linkOperation(bool isOn) override;
};

}  // namespace peerlink
