#include "platform/value/PropertyList.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  std::string error;
  platform::parsePropertyList(platform::asText({data, size}), &error);
  return 0;
}
