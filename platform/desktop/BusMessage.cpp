#include "platform/desktop/BusMessage.h"

#include <system_error>

namespace platform {

void BusMessage::appendTexts(const std::vector<std::string>& texts) {
  check(sd_bus_message_open_container(get(), SD_BUS_TYPE_ARRAY, "s"), "Cannot begin a list");
  for (const auto& text : texts) append("s", text.c_str());
  check(sd_bus_message_close_container(get()), "Cannot end a list");
}

std::vector<std::string> BusMessage::readTexts() const {
  std::vector<std::string> texts;
  if (sd_bus_message_enter_container(get(), SD_BUS_TYPE_ARRAY, "s") <= 0) return texts;
  for (const char* text = nullptr; read("s", text);) texts.emplace_back(text);
  sd_bus_message_exit_container(get());
  return texts;
}

std::string BusMessage::sender() const {
  const char* name = sd_bus_message_get_sender(get());
  return name ? name : "";
}

bool BusMessage::isSignal(const char* interface, const char* member) const {
  return sd_bus_message_is_signal(get(), interface, member) > 0;
}

bool BusMessage::isBroadcast() const { return sd_bus_message_get_destination(get()) == nullptr; }

std::optional<std::string> BusMessage::error() const {
  const auto* error = sd_bus_message_get_error(get());
  if (!error) return std::nullopt;
  return error->message ? error->message : error->name;
}

int BusMessage::check(int result, const char* subject) {
  if (result < 0) throw std::system_error{-result, std::generic_category(), subject};
  return result;
}

}  // namespace platform
