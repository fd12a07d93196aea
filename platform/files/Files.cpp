#include "platform/files/Files.h"

#include "platform/errors/ErrorNumber.h"
#include "platform/files/HostFiles.h"
#include "platform/files/MemoryFiles.h"
#include "platform/queue/Process.h"

namespace platform {

FileError::FileError(std::int32_t number, const Path& path)
    : std::runtime_error{path.string() + ": " + errorText(number)}, number{number} {}

Files& Files::current() {
  auto& machine = Machine::current();
  if (machine.world.isSimulated()) return machine.the<MemoryFiles>();
  return machine.the<HostFiles>();
}

}  // namespace platform
