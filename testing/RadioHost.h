#pragma once

#include "platform/drvbus/DriverRecords.h"
#include "platform/net/EventSocket.h"
#include "platform/queue/Process.h"
#include "standins/radio/VirtualRadio.h"

namespace standins::radio {

/// A machine whose only program sends bare records to its radio by ioctl, and collects the events of the event socket.
class RadioHost {
 public:
  using Request = drvbus::Request;
  using Event = drvbus::Event;

  explicit RadioHost(World& world, const RadioConfiguration& configuration = {}, Process::Identity identity = {"/host"})
      : machine_{world, "host"},
        process{machine_, std::move(identity)},
        radio{process.run([&]() -> auto& { return VirtualRadio::start(configuration); })},
        stack{process.run([]() -> auto& { return net::Stack::current(); })},
        socket_{process.run([] { return net::EventSocket{}; })} {}

  std::int32_t send(std::uint32_t command, Role interface, Request number, MutableBytes data) {
    drvbus::RequestRecord record{
        {}, static_cast<std::int32_t>(number), 0, static_cast<std::uint32_t>(data.size()), data.data()};
    setFixedFieldText(record.interfaceName, interfaceName(interface));
    return process.run([&] { return stack.ioctl(command, record); });
  }

  template <PlainData Record>
  std::int32_t set(Role interface, Request number, Record record) {
    return send(drvbus::setCommand, interface, number, mutableBytesOf(record));
  }

  template <PlainData Record>
  std::optional<Record> get(Role interface, Request number, Record record = {}) {
    return send(drvbus::getCommand, interface, number, mutableBytesOf(record)) == 0 ? std::optional{record}
                                                                                    : std::nullopt;
  }

  void setLinkUp(Role interface, bool isUp = true) {
    net::InterfaceRequest<std::uint16_t> request{.value = isUp};
    setFixedFieldText(request.name, interfaceName(interface));
    stack.ioctl(net::ioctls::setFlags, request);
  }

  /// Returns the radio's NAN address.
  MACAddress enableNAN() {
    radio.restoreInterface(Role::nan);
    set(Role::nan, Request::nanEnable, drvbus::morvane80211_nan_enable{1});
    return radio.address(Role::nan);
  }

  /// Returns the payloads of the events with this code that have not been taken yet.
  std::vector<ByteString> take(Event code) {
    while (const auto message = socket_.read(TimePoint{})) {
      const auto header = *loadPrefix<drvbus::KernelEventHeader>(*message);
      events_[static_cast<Event>(header.code)].push_back(copyOf(ByteView{*message}.subspan(sizeof header)));
    }
    return std::exchange(events_[code], {});
  }

  /// Returns the same events as records. Of an event with a tail, that is the header.
  template <PlainData Record>
  std::vector<Record> take(Event code) {
    std::vector<Record> records;
    for (const auto& payload : take(code)) records.push_back(loadPrefix<Record>(payload).value());
    return records;
  }

 private:
  Machine machine_;

 public:
  Process process;
  VirtualRadio& radio;
  net::Stack& stack;

 private:
  net::EventSocket socket_;
  std::map<Event, std::vector<ByteString>> events_;
};

}  // namespace standins::radio
