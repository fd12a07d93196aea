#include "platform/desktop/Bus.h"

#include <poll.h>

#include <system_error>

#include "platform/queue/Process.h"

namespace platform {
namespace {

/// Calls fail while so many are unanswered, so that a service that hangs cannot fill our memory.
constexpr std::size_t mostAwaitedCalls = 128;
/// The queue's other tasks get their turn after so many steps, however fast the messages come.
constexpr int stepsInOneTask = 64;

std::string addressOf(Bus::Kind kind) {
  const auto& process = Process::current();
  if (kind == Bus::Kind::system) {
    return process.environment("DBUS_SYSTEM_BUS_ADDRESS").value_or("unix:path=/run/dbus/system_bus_socket");
  }
  if (const auto address = process.environment("DBUS_SESSION_BUS_ADDRESS")) return *address;
  if (const auto directory = process.environment("XDG_RUNTIME_DIR")) return "unix:path=" + *directory + "/bus";
  throw std::system_error{ENOENT, std::generic_category(), "The environment names no session bus"};
}

}  // namespace

Bus::Bus(Kind kind, SerialQueue queue, Subscription subscription)
    : kind_{kind}, queue_{std::move(queue)}, subscription_{std::move(subscription)} {}

void Bus::call(const Object& object, const char* method, const Arguments& arguments, AnswerHandler handler) {
  if (!handler) handler = [](const Answer&) {};
  try {
    if (awaiting_.size() >= mostAwaitedCalls) throw std::system_error{ENOBUFS, std::generic_category(), object.service};
    if (!connection_) connect();
    const auto serial = send(object, method, arguments);
    awaiting_.emplace(serial, std::move(handler));
  } catch (const std::system_error& error) {
    queue_.async(weakly(weak_from_this(),
                        [handler = std::move(handler), reason = std::string{error.what()}](Bus&) { handler(reason); }));
  }
  queue_.async(weakly(weak_from_this(), &Bus::process));
}

void Bus::finish(TimeInterval limit) {
  const auto deadline = now() + limit;
  for (process(); !awaiting_.empty() && now() < deadline; process()) {
    sd_bus_wait(connection_.get(), std::max(deadline - now(), TimeInterval{}).microseconds());
  }
}

void Bus::connect() {
  constexpr char subject[] = "Cannot connect to the message bus";
  sd_bus* made = nullptr;
  BusMessage::check(sd_bus_new(&made), subject);
  std::unique_ptr<sd_bus, Close> connection{made};
  BusMessage::check(sd_bus_set_address(made, addressOf(kind_).c_str()), subject);
  BusMessage::check(sd_bus_set_bus_client(made, true), subject);
  BusMessage::check(sd_bus_start(made), subject);
  connection_ = std::move(connection);
  for (const auto& rule : subscription_.matchRules) {
    send({ownName, "/org/freedesktop/DBus", ownName}, "AddMatch",
         [&](BusMessage& message) { message.append("s", rule.c_str()); });
  }
}

std::uint64_t Bus::send(const Object& object, const char* method, const Arguments& arguments) {
  sd_bus_message* made = nullptr;
  BusMessage::check(sd_bus_message_new_method_call(connection_.get(), &made, object.service.c_str(), object.path,
                                                   object.interface, method),
                    method);
  BusMessage message{made};
  if (arguments) arguments(message);
  std::uint64_t serial = 0;
  BusMessage::check(sd_bus_send(connection_.get(), made, &serial), method);
  return serial;
}

/// sd-bus may hold messages that it has read already, so the descriptor alone does not say that nothing is left to do.
void Bus::process() {
  for (int step = 0; step < stepsInOneTask; ++step) {
    if (!connection_) return;
    sd_bus_message* message = nullptr;
    try {
      if (BusMessage::check(sd_bus_process(connection_.get(), &message), "The message bus is lost") == 0) {
        return watchDescriptor();
      }
    } catch (const std::system_error& error) {
      return disconnect(error.what());
    }
    if (message) deliver(BusMessage{message});
  }
  queue_.async(weakly(weak_from_this(), &Bus::process));
}

void Bus::deliver(BusMessage message) {
  if (message.isSignal(nullptr, nullptr)) return subscription_.signal(message);
  std::uint64_t serial = 0;
  if (sd_bus_message_get_reply_cookie(message.get(), &serial) < 0) return;
  const auto call = awaiting_.extract(serial);
  if (!call) return;
  const auto error = message.error();
  call.mapped()(error ? Answer{*error} : Answer{std::move(message)});
}

void Bus::watchDescriptor() {
  const auto watch = [&](DescriptorSource::Direction direction) {
    return DescriptorSource{sd_bus_get_fd(connection_.get()), direction, queue_,
                            weakly(weak_from_this(), &Bus::process)};
  };
  if (!readable_) readable_ = watch(DescriptorSource::Direction::read);
  const bool hasOutput = (sd_bus_get_events(connection_.get()) & POLLOUT) != 0;
  if (hasOutput != bool{writable_})
    writable_ = hasOutput ? watch(DescriptorSource::Direction::write) : DescriptorSource{};
}

void Bus::disconnect(const std::string& reason) {
  readable_ = {};
  writable_ = {};
  connection_.reset();
  const auto unanswered = std::exchange(awaiting_, {});
  subscription_.connectionLost();
  for (const auto& [_, handler] : unanswered) handler(reason);
}

}  // namespace platform
