#pragma once

#include <functional>

#include "PeerFabric/Errors/TransientError.h"
#include "PeerFabric/Logging/LogCategory.h"
#include "PeerFabric/Queues/MainQueues.h"

namespace peerlink {

/// A setting that lives in the driver, with a copy of the last value that the driver reported or accepted. Reading
/// never asks the driver. A value that the driver refuses is logged. If the driver was only busy, it is asked until it
/// takes the value; if its interface was missing, `reapply` asks it again. It belongs to its interface's queue.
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
    logger.logInfo("WARNING: Initial value was nil, setting {} to default value {}", type_, *this);
    write(cachedValue_, "initially set");
  }

  MutableDriverProperty(const MutableDriverProperty&) = delete;

  const Value& get() const { return cachedValue_; }

  /// Writes only a value that differs, and caches it once the driver takes it.
  void set(Value value) {
    if (refusedValue_ || value != cachedValue_) write(std::move(value), "update");
  }

  /// Lets `change` edit a copy and sets the result. If `change` throws, what it has edited so far is set all the same.
  void modify(std::invocable<Value&> auto change) {
    auto value = refusedValue_.value_or(cachedValue_);
    try {
      change(value);
    } catch (...) {
      set(std::move(value));
      throw;
    }
    set(std::move(value));
  }

  /// Caches a value that the driver has reported, without writing it. None leaves the setting as it is.
  void updateCachedValue(std::optional<Value> reported) {
    if (!reported) return;
    dropRefusedValue();
    cachedValue_ = *std::move(reported);
  }

  /// Writes the value again to a driver that has forgotten it or that has had no interface.
  void reapply() { write(refusedValue_.value_or(cachedValue_), "set", " after a reset"); }

  /// Keeps the cached value for good if the driver has refused the last one.
  void dropRefusedValue() {
    refusedValue_.reset();
    repetition_ = {};
  }

  std::string description() const { return textOf(cachedValue_); }

 private:
  static constexpr auto logger = loggerFor(LogCategory::interface);

  void write(Value value, std::string_view verb, std::string_view occasion = "") {
    dropRefusedValue();
    try {
      updater_(value);
    } catch (const WiFiError& error) {
      logger.logError("Failed to {} the {} to {}{} because {}", verb, type_, textOf(value), occasion, error);
      if (isTransient(error)) repetition_ = {busyDriverRetryDelay, currentMainQueue(), [this] { reapply(); }};
      if (repetition_ || isInterfaceMissing(error)) refusedValue_ = std::move(value);
      return;
    }
    if (value == cachedValue_) return;
    cachedValue_ = std::move(value);
    logger.logInfo("Successfully updated {} to {}", type_, *this);
  }

  std::string_view type_;
  Value cachedValue_;
  std::optional<Value> refusedValue_;  // The driver has yet to take this value.
  Updater updater_;
  P2PTimer repetition_;  // It runs while the driver is too busy to take the value.
};

}  // namespace peerlink
