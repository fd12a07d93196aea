#pragma once

#include <stdexcept>

#include "platform/countertap/SampleSet.h"
#include "platform/drvbus/Connection.h"

namespace platform::countertap {

class Error : public std::runtime_error {
 public:
  using runtime_error::runtime_error;
};

/// Open connections to the drivers of a list of channels. A sample costs one call for each driver.
///
///     Subscription subscription{channels};
///     auto samples = subscription.createSamples();
///     subscription.updateSamples(samples);
///
/// Everything here throws `Error` when a driver refuses, has gone or has been restarted. After a restart no
/// subscription to the old channels can succeed: read the legend again.
class Subscription {
 public:
  explicit Subscription(const std::vector<Channel>& channels);

  /// The set lists the channels driver by driver, and otherwise in the order given.
  SampleSet createSamples() const;
  /// Refreshes a set that this subscription has created. After a failure its values mean nothing.
  void updateSamples(SampleSet& samples) const;

 private:
  struct Source {
    DriverIdentity driver;
    drvbus::Connection connection;
    std::vector<std::uint64_t> channelIDs;
    std::size_t wordCount = 0;
  };

  std::vector<Source> sources_;
  std::vector<Channel> channels_;
};

}  // namespace platform::countertap
