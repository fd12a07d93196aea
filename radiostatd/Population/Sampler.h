#pragma once

#include "platform/countertap/Subscription.h"
#include "radiostatd/Population/Fills/ChannelIndex.h"
#include "radiostatd/Usage/UsageLedger.h"

namespace radiostatd {

/// Holds the subscription to the populator's channels with its samples and their index: all three, or none of them.
class Sampler {
 public:
  explicit Sampler(UsageLedger& usage) : usage_{usage} {}

  bool isPrepared() const { return prepared_ != nullptr; }
  /// Subscribes and takes the first sample, unless it is prepared already. False when that fails.
  bool prepare(const std::vector<countertap::Channel>& channels);
  /// Forgets the subscription, as is due when the list of channels changes.
  void reset() { prepared_.reset(); }

  // These need a sampler that is prepared.
  bool refresh();
  const countertap::SampleSet& samples() const { return prepared_->samples; }
  const ChannelIndex& index() const { return prepared_->index; }

  /// Makes the next sample fail, so that the recovery can be tried on a running system.
  void injectError() { failsNextSample_ = true; }

 private:
  struct Prepared {
    countertap::Subscription subscription;
    countertap::SampleSet samples;
    ChannelIndex index{samples};
  };

  /// Runs a Countertap call. When it fails, this logs why and counts "<name> Failed Calls".
  bool attempt(std::string_view name, const std::function<void()>& call);
  void throwInjectedError(std::string_view name);

  UsageLedger& usage_;
  std::unique_ptr<Prepared> prepared_;
  bool failsNextSample_ = false;
};

}  // namespace radiostatd
