#include "WlanCtl/WlanCtlAPI/Scan/Scan.h"

#include "WlanCtl/Morvane80211Scan.h"
#include "WlanCtl/WlanCtlAPI/Delivery/EventMessage.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResultList.h"
#include "platform/net/EventSocket.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

using drvbus::Capability, drvbus::ScanType;

/// A scan that a client has asked for, in the form that this radio accepts.
struct Scan {
  std::shared_ptr<const Binding> binding{};  ///< Only the user client that has asked for a scan gets its results.
  ScanParameters parameters;
  bool isBlocking = true;
  bool usesMultipleRecord = false;

  bool isDirected() const {
    const auto& target = parameters.target;
    return isBlocking && (usesMultipleRecord || target.shortSSID || (target.ssid && !target.ssid->empty()));
  }

  ScanResultList emptyList() const {
    return {parameters, ScanFeatures::fromCapabilities(binding->capabilities), isDirected()};
  }
};

constexpr TimeInterval scanTimeout = 20s;
constexpr TimeInterval longestBusyWait = 1s;
constexpr std::size_t mostResults = 9999;

std::int32_t prepare(const Handle* handle, MorvaneValueRef parameters, Scan& scan) {
  if (!isBound(handle)) return kM11ParamErr;
  scan.binding = handle->binding();
  if (parameters == nullptr) return 0;
  const auto& capabilities = scan.binding->capabilities;
  const auto* dictionary = platform::payloadOf<Dictionary>(parameters);
  auto checked = dictionary != nullptr ? ScanParameters::fromDictionary(*dictionary, capabilities) : std::nullopt;
  if (!checked) return kM11ParamErr;

  scan.parameters = *std::move(checked);
  scan.usesMultipleRecord = scan.isBlocking && scan.parameters.target.hasList() &&
                            !hasCapability(capabilities, Capability::ssidListInScanRecord);
  if (!scan.usesMultipleRecord) return scan.parameters.singleRecord() ? 0 : kM11ParamErr;
  const bool isSupported =
      scan.parameters.plan.scan_type == ScanType::cached || hasCapability(capabilities, Capability::multipleSSIDScan);
  return isSupported ? 0 : kM11NotSupportedErr;
}

/// A scan ends with a failure once its handle has been closed or bound again.
Reply send(const Handle& handle, const Binding& binding, Direction direction, Request type, auto& record) {
  if (handle.binding().get() != &binding) return Reply::failure(kM11NotBoundErr);
  return transact(handle, binding, direction, type, platform::mutableBytesOf(record));
}

std::int32_t start(const Handle& handle, const Scan& scan) {
  const auto request = [&](Request type, auto record) {
    return send(handle, *scan.binding, Direction::set, type, record).error;
  };
  auto& pending = scan.binding->pending->scan;
  pending.forgetBlocking();
  return pending.start({scan.isBlocking ? nullptr : std::make_shared<ScanResultList>(scan.emptyList())}, [&] {
    return scan.usesMultipleRecord ? request(Request::scanRequestMultiple, scan.parameters.multipleRecord())
                                   : request(Request::scanRequest, scan.parameters.singleRecord().value());
  });
}

std::int32_t waitUntilDone(platform::net::EventSocket& socket, std::string_view interfaceName, TimePoint deadline) {
  while (const auto bytes = socket.read(deadline)) {
    const auto message = EventMessage::fromKernelEvent(*bytes);
    if (message && static_cast<drvbus::Event>(message->code) == drvbus::Event::scanDone &&
        message->interfaceName == interfaceName)
      return 0;
    if (now() >= deadline) break;
  }
  return kM11TimeoutErr;
}

using RecordHandler = std::function<void(const ScanRecord&)>;

std::int32_t readResults(const Handle& handle, const Binding& binding, const RecordHandler& take) {
  for (std::size_t count = 0; count < mostResults; ++count) {
    ScanRecord record{.version = 1, .ie_len = ScanRecord::elementRoom};
    const auto reply = send(handle, binding, Direction::get, Request::scanResult, record);
    if (reply.status != 0) return reply.error == errors::inputOutput ? 0 : reply.error;
    take(record);
  }
  return kM11UnknownErr;
}

/// One pass of a scan, for which the driver is busy while it scans for another client.
std::int32_t runPass(const Handle& handle, const Scan& scan, const RecordHandler& take) {
  const auto& interfaceName = scan.binding->interfaceName;
  const auto deadline = now() + scanTimeout;
  // The socket is opened before the request so that the event cannot be missed, and anew for each pass so that no old
  // event is mistaken for it.
  platform::net::EventSocket socket;
  // As a rule the end of a scan, with its event, ends the busy time. But the driver may also be busy for a moment.
  const auto askUntil = [&](TimePoint limit, auto ask) {
    for (;;) {
      const auto status = ask();
      if (status != errors::busy || now() >= limit) return status;
      waitUntilDone(socket, interfaceName, std::min(limit, now() + longestBusyWait));
    }
  };

  // An asynchronous scan of the same handle would lose its results to this one, which therefore does not wait for it.
  const auto startLimit = scan.binding->pending->scan.isAsynchronous() ? now() : deadline;
  if (const auto status = askUntil(startLimit, [&] { return start(handle, scan); })) return status;
  if (scan.parameters.plan.scan_type != ScanType::cached) {
    if (const auto status = waitUntilDone(socket, interfaceName, deadline)) return status;
  }
  return askUntil(deadline, [&] { return readResults(handle, *scan.binding, take); });
}

std::int32_t runPasses(const Handle& handle, const Scan& scan, const RecordHandler& take) {
  for (std::uint32_t pass = 0; pass < scan.parameters.passes; ++pass) {
    if (const auto status = runPass(handle, scan, take)) return status;
  }
  return 0;
}

Array finish(ScanResultList& list) {
  list.applyNeighborReports();
  return list.take();
}

/// `report` is called for each new result in the list, which may have replaced a weaker access point.
std::int32_t scanChannelByChannel(const Handle& handle, const Scan& scan, const std::function<void(Value&)>& report) {
  auto list = scan.emptyList();
  const auto take = [&](const ScanRecord& record) {
    list.add(record);
    list.applyNeighborReports();
    list.lendNews(report);
  };

  const auto& plan = scan.parameters.plan;
  auto step = scan;
  step.parameters.plan.num_channels = 1;
  for (const auto& channel : std::span{plan.channels}.first(plan.num_channels)) {
    step.parameters.plan.channels = {channel};
    if (const auto status = runPasses(handle, step, take)) return status;
  }
  return 0;
}

/// Runs a blocking scan, or starts an asynchronous one. Until that has been done, its binding refuses others, which a
/// callback or another thread may start and which would take a part of its results.
template <class F>
std::int32_t scanAlone(const Scan& scan, F run) {
  auto& isRunning = scan.binding->pending->isScanCallRunning;
  if (isRunning.exchange(true)) return errors::busy;
  const auto status = exported(run);
  isRunning = false;
  return status;
}

}  // namespace

void dispatchScanDone(const Event& event) {
  event.conclude(event.binding.pending->scan, [&](const ScanWork& scan) -> std::int32_t {
    if (scan.isBlocking()) {
      event.deliverPayload();
      return 0;
    }
    const auto status =
        readResults(event.handle, event.binding, [&](const ScanRecord& record) { scan.results->add(record); });
    if (status != errors::busy) {
      event.deliver(status, status == 0 ? std::optional<Value>{finish(*scan.results)} : std::nullopt);
    }
    return status;
  });
}

}  // namespace wlanctl

using namespace wlanctl;

int32_t Morvane80211Scan(Morvane80211Ref handle, MorvaneValueRef* results, MorvaneValueRef parameters) {
  return exported(handle, [&]() -> std::int32_t {
    if (results == nullptr) return kM11ParamErr;
    *results = nullptr;
    Scan scan;
    if (const auto status = prepare(handle, parameters, scan)) return status;
    return scanAlone(scan, [&] {
      auto list = scan.emptyList();
      const auto status = runPasses(*handle, scan, [&](const ScanRecord& record) { list.add(record); });
      if (status == 0) *results = platform::ownedRef(finish(list));
      return status;
    });
  });
}

int32_t Morvane80211ScanAsync(Morvane80211Ref handle, MorvaneValueRef parameters) {
  return exported(handle, [&] {
    Scan scan{.isBlocking = false};
    if (const auto status = prepare(handle, parameters, scan)) return status;
    return scanAlone(scan, [&] { return start(*handle, scan); });
  });
}

int32_t Morvane80211ScanDynamic(Morvane80211Ref handle, MorvaneValueRef parameters, Morvane80211ScanCallback callback,
                                void* context) {
  return exported(handle, [&]() -> std::int32_t {
    if (callback == nullptr) return kM11ParamErr;
    Scan scan;
    if (const auto status = prepare(handle, parameters, scan)) return status;
    if (scan.parameters.plan.num_channels == 0) return kM11ParamErr;
    const auto report = [&](Value& results) { callback(0, handle, platform::borrowedRef(results), context); };
    return scanAlone(scan, [&] { return scanChannelByChannel(*handle, scan, report); });
  });
}
