#include "radiostatd/Driver/DriverAnswers.h"

#include <charconv>
#include <sstream>

#include "platform/value/PropertyList.h"

namespace radiostatd {

std::string chipNumberIn(const std::string& hardwareVersion) {
  constexpr std::string_view hexPrefix = "0x";
  std::string chipNumber;
  std::istringstream lines{hardwareVersion};
  for (std::string line; std::getline(lines, line);) {
    if (line.find("chipnum") == std::string::npos) continue;
    std::string label, digits;
    std::istringstream{line} >> label >> digits;
    if (digits.size() <= hexPrefix.size()) continue;
    digits.erase(0, hexPrefix.size());

    if (std::ranges::any_of(digits, [](unsigned char digit) { return std::isalpha(digit); })) {
      std::uint32_t number = 0;
      std::from_chars(digits.data(), digits.data() + digits.size(), number, 16);
      digits = std::to_string(number);
    }
    logger.log("Chipset number is {}", digits);
    chipNumber = digits;
  }
  return chipNumber;
}

std::optional<Array> legendItemsIn(const drvbus::morvane80211_ctp_legend_query_t& record) {
  if (record.replyLength == 0) {
    logger.logError("No MORVANE80211KEY_CTP_RESPONSE");
    return std::nullopt;
  }
  std::string error = "it is no list that fits the reply buffer";
  if (record.replyLength <= record.reply.size()) {
    const auto text = asText(record.reply).substr(0, record.replyLength);
    auto items = parsePropertyList(text.substr(0, text.find('\0')), &error).value_or(Value{});
    if (auto* list = items.get<Array>()) return std::move(*list);
  }
  logger.logError("Failed to read a legend of {} bytes: {}", record.replyLength, error);
  return std::nullopt;
}

}  // namespace radiostatd
