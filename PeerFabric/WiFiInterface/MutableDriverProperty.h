#pragma once

#include <functional>

#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// A setting that lives in the driver, with a copy of the last value that the driver reported or accepted. Reading
/// never asks the driver, and a refused write is logged and not passed on. It belongs to its interface's queue.
template <std::equality_comparable Value>
class MutableDriverProperty {
 public:
  using Updater = std::function<void(const Value&)>;  ///< Throws `WiFiError`.

  /// `type` is a literal that names the kind of value in the log.
  MutableDriverProperty(std::string_view type, Value initial, Updater updater)
      : type_{type}, cachedValue_{std::move(initial)}, updater_{std::move(updater)} {}

  /// Without an initial value the default is written to the driver, and it is cached even if the driver refuses it.
  MutableDriverProperty(std::string_view type, const std::optional<Value>& initial, Value defaultValue, Updater updater)
      : MutableDriverProperty{type, initial.value_or(std::move(defaultValue)), std::move(updater)} {
    if (initial) return;
    logger.logInfo("WARNING: Initial value was nil, setting {} to default value {}", type_, textOf(cachedValue_));
    try {
      updater_(cachedValue_);
    } catch (const WiFiError& error) {
      logger.logError("Failed to initially set the {} to {} because {}", type_, textOf(cachedValue_), error);
    }
  }

  MutableDriverProperty(const MutableDriverProperty&) = delete;

  const Value& get() const { return cachedValue_; }

  /// Writes only a value that differs, and caches it only if the driver takes it.
  void set(Value value) {
    if (value == cachedValue_) return;
    try {
      updater_(value);
    } catch (const WiFiError& error) {
      return logger.logError("Failed to update the {} to {} because {}", type_, textOf(value), error);
    }
    cachedValue_ = std::move(value);
    logger.logInfo("Successfully updated {} to {}", type_, *this);
  }

  /// Lets `change` edit a copy and sets the result. If `change` throws, what it has edited so far is set all the same.
  void modify(std::invocable<Value&> auto change) {
    auto value = cachedValue_;
    try {
      change(value);
    } catch (...) {
      set(std::move(value));
      throw;
    }
    set(std::move(value));
  }

  /// Caches a value that the driver has reported, without writing it. None leaves the cache as it is.
  void updateCachedValue(std::optional<Value> reported) {
    if (reported) cachedValue_ = *std::move(reported);
  }

  /// Writes the cached value again, after the driver has been reset. A busy driver is asked until it takes the value.
  void reapply() {
    repetition_ = {};
    try {
      updater_(cachedValue_);
    } catch (const WiFiError& error) {
      logger.logError("Failed to set the {} to {} after a reset because {}", type_, *this, error);
      if (isTransient(error)) repetition_ = {busyDriverRetryDelay, currentMainQueue(), [this] { reapply(); }};
    }
  }

  std::string description() const { return textOf(cachedValue_); }

 private:
  static constexpr auto logger = loggerFor(LogCategory::interface);

  std::string_view type_;
  Value cachedValue_;
  Updater updater_;
  P2PTimer repetition_;
};

}  // namespace peerlink
