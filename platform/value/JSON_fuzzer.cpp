/*
 * Parses arbitrary text and, where that succeeds, demands that writing and parsing the value again
 * yields an equal one.
 */
#include "platform/value/JSON.h"

#include "platform/base/Fatal.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  const auto value = parseJSON(asText({data, size}));
  if (value && parseJSON(jsonText(*value)) != value) fatal("JSON changed on its way");
  return 0;
}
