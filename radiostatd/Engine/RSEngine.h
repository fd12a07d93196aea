#pragma once

#include "platform/files/SaveSchedule.h"
#include "platform/queue/SignalSource.h"
#include "radiostatd/Analytics/DeviceAnalytics.h"
#include "radiostatd/Engine/Registrations.h"
#include "radiostatd/Persistence/PersistenceFile.h"
#include "radiostatd/Sampling/InfrastructureRadio.h"
#include "radiostatd/Sampling/MessageSource.h"
#include "radiostatd/Stream/MetricStream.h"
#include "radiostatd/Studies/Studies.h"
#include "radiostatd/Submission/MessageStore.h"
#include "radiostatd/Usage/EngineUsage.h"
#include "radiostatd/Usage/WorkReport.h"

namespace platform::msgport {
class Listener;
}

namespace radiostatd {

/// Owns the parts of the daemon, and does what concerns them all: restoring and saving their state, memory pressure and
/// termination. It lives as long as the process, and belongs to `queue`.
///
/// Clients' requests are served on that queue as they are read. A client that sends faster than it is served thus fills
/// its own socket and not the daemon's memory.
class RSEngine {
 public:
  /// Claims the service's name. Throws `std::runtime_error`, as when another daemon is running.
  explicit RSEngine(const Path& persistenceDirectory);
  ~RSEngine();

  /// Saves the state and ends the process with status 143, as SIGTERM does.
  [[noreturn]] void terminate();

  /// Removes the persistence file and the populator's cache files.
  void removePersistenceFiles() const;

  /// Drops the caches that can be rebuilt, as soon as no study is taking samples.
  void handleMemoryWarning(bool isCritical);

  Outcome<Message> queryNetworkActivity();
  /// The engine's and the populator's usage counters, as they stand. A busy populator's may be older.
  Dictionary usageSnapshot();

  const SerialQueue queue{"morvanesys.wifi.analytics.engineQ"};
  PersistenceFile persistenceFile;
  SaveSchedule saving{queue, [this] { return persist(); }};
  EngineUsage usage;
  InfrastructureRadio radio;
  MessageSource messages{radio};
  RSMessageTelemStore store{[this] { saving.saveSoon(); }};
  ClientDirectory clients;
  Registrations registrations{queue, store, clients, [this] { saving.saveSoon(); }};
  DeviceAnalytics deviceAnalytics;
  Studies studies{
      queue, messages, radio, {.persist = [this] { saving.saveNow(); }, .didFinish = [this] { studyDidFinish(); }}};

 private:
  /// Restores the state, and only then lets clients in.
  void start();
  void terminateWithinLimit();
  /// Writes the persistence file. False when that has failed.
  bool persist();
  PersistedState readPersistedState();
  void unpersist();
  void studyDidFinish();
  void startMetricStream();
  void sampleForMetricStream(const DatapathMetricStream::SampleHandler& handler);

  std::unique_ptr<msgport::Listener> listener_;
  const SerialQueue signalQueue_{"morvanesys.wifi.analytics.signalQ"};  ///< Never waits for the driver.
  SignalSource terminateSignal_;
  std::optional<WorkReport> workReport_;
  std::optional<DatapathMetricStream> metricStream_;
  Dictionary populatorUsage_;  ///< The latest counters that the populator has given.
  bool hasQueriedNetworkActivity_ = false;
  bool isMemoryPressureDeferred_ = false;
};

}  // namespace radiostatd
