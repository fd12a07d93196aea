/*
 * Measures the memory, processor time and output of the current process from two sources of the
 * kernel, getrusage() and /proc/self/statm. If either fails there is no result at all, not a
 * partial one.
 */
#include "platform/system/ResourceUsage.h"

#include <sys/resource.h>
#include <unistd.h>

#include <fstream>

#include "platform/queue/World.h"

namespace platform {

std::optional<ResourceUsage> ownResourceUsage() {
  // The units in which getrusage() gives the peak and the output.
  constexpr std::uint64_t kibibyte = 1024;
  constexpr std::uint64_t blockSize = 512;

  if (World::current().isSimulated()) return std::nullopt;
  rusage usage{};
  std::uint64_t mappedPages = 0;
  std::uint64_t residentPages = 0;
  std::ifstream memory{"/proc/self/statm"};
  // The resident pages are the second number in statm, so the first is read only to get past it.
  if (getrusage(RUSAGE_SELF, &usage) != 0 || !(memory >> mappedPages >> residentPages)) return std::nullopt;

  const auto duration = [](timeval time) {
    return std::chrono::seconds{time.tv_sec} + std::chrono::microseconds{time.tv_usec};
  };
  const std::uint64_t resident = residentPages * sysconf(_SC_PAGESIZE);
  // The two sources are read one after the other, so the resident size can exceed the recorded
  // peak. The larger one is reported.
  return ResourceUsage{.residentBytes = resident,
                       .peakResidentBytes = std::max<std::uint64_t>(resident, usage.ru_maxrss * kibibyte),
                       .processorTime = duration(usage.ru_utime) + duration(usage.ru_stime),
                       .bytesWrittenToStorage = usage.ru_oublock * blockSize};
}

}  // namespace platform
