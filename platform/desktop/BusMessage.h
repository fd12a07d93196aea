#pragma once

#include <systemd/sd-bus.h>

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// A D-Bus message. Values are appended and read by their signature, as the C types that sd-bus has for them.
class BusMessage {
 public:
  explicit BusMessage(sd_bus_message* adopted) : message_{adopted} {}

  sd_bus_message* get() const { return message_.get(); }

  /// Both throw `std::system_error`, for example for a text that is not UTF-8.
  template <class... Value>
  void append(const char* signature, Value... values) {
    check(sd_bus_message_append(get(), signature, values...), "Cannot build a message");
  }
  void appendTexts(const std::vector<std::string>& texts);

  /// Returns false if the message has other values. A text or descriptor that is read belongs to the message.
  template <class... Value>
  bool read(const char* signature, Value&... values) const {
    return sd_bus_message_read(get(), signature, &values...) > 0;
  }
  std::vector<std::string> readTexts() const;

  /// Returns the sender's unique name, which the bus fills in and no sender can forge.
  std::string sender() const;
  bool isSignal(const char* interface, const char* member) const;
  /// A broadcast arrives only if a match rule asks for it. Anybody can send us a message that is none.
  bool isBroadcast() const;
  /// Returns the text of an error reply.
  std::optional<std::string> error() const;

  /// Returns the result of a call of sd-bus, or throws `std::system_error` if it is a negative error number.
  static int check(int result, const char* subject);

 private:
  struct Release {
    void operator()(sd_bus_message* message) const { sd_bus_message_unref(message); }
  };

  std::unique_ptr<sd_bus_message, Release> message_;
};

}  // namespace platform
