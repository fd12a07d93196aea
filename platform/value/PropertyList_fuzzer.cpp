#include "platform/value/PropertyList.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  std::string error;
  const std::string text{platform::asText({data, size})};
  platform::parsePropertyList(text, &error);
  // A fuzzer hardly finds a start and an end tag that match.
  for (const std::string tag : {"dict", "array", "string", "data", "date", "integer", "real"}) {
    platform::parsePropertyList("<plist><" + tag + ">" + text + "</" + tag + "></plist>", &error);
  }
  return 0;
}
