/*
 * Feeds arbitrary bytes to the archive reader, then takes each accepted value through its written
 * forms.
 */
#include "platform/value/Archive.h"

#include "platform/base/Fatal.h"
#include "platform/value/JSON.h"
#include "platform/value/PropertyList.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace platform;
  const auto value = unarchive({data, size}, KindSet::all());
  if (!value) return 0;

  const auto written = archive(*value);
  // Bytes are compared rather than values, because a NaN is not equal to itself.
  if (archive(unarchive(written, KindSet::all()).value()) != written) fatal("An archive changed on its way");
  // A value may have no property list form, and then there is nothing to read back.
  if (const auto text = propertyListText(*value); text && !parsePropertyList(*text)) fatal("Unreadable property list");
  jsonText(*value);
  value->description();
  return 0;
}
