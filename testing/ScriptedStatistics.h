/*
 * Plays a driver that reports statistics, so that a test decides what a reader gets. `add` fills a
 * map from identifier to channel and values, `start` publishes a service whose legend lists those
 * channels, and each connection opened to it gets a client that looks identifiers up in the same
 * map. Values are read during the call, so a test may change them between samples, whereas the
 * legend stays as it is until the next `start`.
 */
#pragma once

#include <map>

#include "platform/countertap/Legend.h"
#include "platform/drvbus/Registry.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/value/PropertyList.h"

namespace platform::countertap {

/// A service in the driver registry whose statistics channels and values a test writes by hand.
class ScriptedStatistics {
 public:
  struct Entry {
    Channel channel;
    std::vector<std::uint64_t> words;
  };

  ScriptedStatistics(std::string name, std::string_view className) : name_{std::move(name)}, className_{className} {}

  /// Gives the channel the next identifier.
  Entry& add(Channel channel, std::vector<std::uint64_t> words) {
    channel.id = entries.size() + 1;
    // Map entries do not move, so the reference stays valid while more channels are added, and a
    // test can write new words through it.
    return entries[channel.id] = {channel, std::move(words)};
  }

  /// Publishes the service with the channels added so far, as a new run of the driver.
  void start(std::uint64_t entryID) {
    stop();
    namespace properties = drvbus::statistics::properties;
    Array legend;
    for (const auto& [id, entry] : entries) legend.push_back(toDictionary(entry.channel));
    service = drvbus::Registry::current().publish(
        {.className = className_,
         .properties = {{properties::entryID, copyOf(bytesOf(entryID))},
                        {properties::driverName, name_},
                        {properties::logIdentifier, "wlan0"},
                        {drvbus::keys::countertapLegend, copyOf(asBytes(*propertyListText(legend)))}},
         .open = [this](drvbus::ConnectionType, drvbus::Connection& connection) {
           connection = drvbus::Connection{std::make_unique<Client>(*this)};
           return 0;
         }});
  }

  void stop() {
    // The member is emptied before the service is terminated, so a second call does nothing.
    if (service) drvbus::Registry::current().terminate(*std::exchange(service, std::nullopt));
  }

  std::map<std::uint64_t, Entry> entries;
  std::optional<drvbus::Service> service;
  int refusals = 0;  ///< How many more samples fail.
  int sampleCalls = 0;

 private:
  struct Client final : drvbus::UserClient {
    explicit Client(ScriptedStatistics& driver) : driver{driver} {}

    drvbus::CallResult call(std::uint32_t, ByteView input, MutableBytes output) override {
      ++driver.sampleCalls;
      if (driver.service != opened) return {kernel::noDevice};
      // With 2 refusals, two calls answer busy and the third goes through. The first test keeps
      // the counter from falling to -1.
      if (driver.refusals > 0 && driver.refusals-- > 0) return {errors::busy};
      ByteString sample;
      // Words follow the order of the request: identifiers 2, 1, 2 give the words of 2, of 1 and
      // of 2 again. One unknown identifier fails the whole call.
      for (; const auto id = loadPrefix<std::uint64_t>(input); input = input.subspan(sizeof *id)) {
        if (!driver.entries.contains(*id)) return {errors::invalidArgument};
        for (const auto word : driver.entries.at(*id).words) append(sample, bytesOf(word));
      }
      return {0, copyPrefix(output, sample)};
    }
    std::int32_t callAsync(std::uint32_t, ByteView, drvbus::NotificationPort::Sender) override {
      return errors::invalidArgument;
    }
    std::shared_ptr<drvbus::EventRing> mapEventRing() override { return nullptr; }

    ScriptedStatistics& driver;
    // Declared after `driver`, which must be set before this reads the service through it.
    const std::optional<drvbus::Service> opened = driver.service;
  };

  const std::string name_;
  const std::string_view className_;
};

}  // namespace platform::countertap
