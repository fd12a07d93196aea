#pragma once

#include <map>
#include <set>
#include <stdexcept>

#include "PeerFabric/Errors/WiFiError.h"
#include "PeerFabric/MorvaneDevice/CommandSender.h"

namespace peerlink {

/// A device for the tests of a driver object: it notes every request and answers from a table. It has none of the
/// services that a driver object only forwards to.
class RecordingCommandSender : public WlanCtlCommandSender {
 public:
  struct Request {
    std::int32_t number;
    ByteString bytes;  ///< For a get, this is the caller's buffer.
    std::string interfaceName;
  };

  static constexpr std::int32_t refusal = 16;

  DeviceCapabilities capabilities{};
  std::map<std::int32_t, ByteString> answers;  ///< A get without an answer of its size is refused.
  std::set<std::int32_t> refusedSets;
  std::map<WiFiInterfaceRole, std::string> interfaceNames;  ///< Other roles cannot be created.

  std::vector<Request> gets;
  std::vector<Request> sets;
  std::weak_ptr<RawEventHandler> eventHandler;  ///< Lives as long as the event source.

  DeviceCapabilities driverCapabilities() const override { return capabilities; }

  void get(std::int32_t request, MutableBytes buffer, const std::string& interfaceName) override {
    gets.push_back({request, copyOf(buffer), interfaceName});
    if (answers[request].size() != buffer.size()) throw WiFiError::morvane80211(refusal);
    platform::copyPrefix(buffer, answers[request]);
  }

  void set(std::int32_t request, ByteView record, const std::string& interfaceName) override {
    sets.push_back({request, copyOf(record), interfaceName});
    if (refusedSets.contains(request)) throw WiFiError::morvane80211(refusal);
  }

  std::optional<std::string> createVirtualInterface(WiFiInterfaceRole role) override {
    return interfaceNames.contains(role) ? std::optional{interfaceNames[role]} : std::nullopt;
  }

  std::optional<std::string> createLowLatencyInterface(const std::string& parentName) override {
    return parentName + ".lowlat";
  }

  std::unique_ptr<DriverEventSource> startEventSource(const std::string&, RawEventHandler handler) override {
    auto source = std::make_unique<Source>();
    eventHandler = source->handler = std::make_shared<RawEventHandler>(std::move(handler));
    return source;
  }

  NetworkInterfaces& networkInterfaces() override { throw std::logic_error{"no network interfaces"}; }
  InfrastructureLink& infrastructure() override { throw std::logic_error{"no infrastructure link"}; }
  InternetSharing& internetSharing() override { throw std::logic_error{"no internet sharing"}; }
  SoftErrorReporter& softErrorReporter() override { throw std::logic_error{"no soft-error reporter"}; }

 private:
  struct Source : DriverEventSource {
    std::shared_ptr<RawEventHandler> handler;
  };
};

}  // namespace peerlink
