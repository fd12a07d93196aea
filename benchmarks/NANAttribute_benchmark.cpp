/*
 * Measures the time and the heap allocations that it takes to go through the attributes of a
 * frame. Replaced global allocation operators keep a running count, and `frame` reads it before
 * and after its loop. The bare walk serves both as the baseline for time and as the check that a
 * reader finds as many attributes.
 */
#include <cstdlib>

#include <benchmark/benchmark.h>

#include "PeerFabric/NANAttribute/Attribute.h"
#include "testing/Hex.h"

namespace {
// Runs from the start of the program and is not reset, so a measurement has to take a difference.
std::size_t allocationCount = 0;
}

// Replaces the operator for the whole program, so allocations inside the libraries count as well.
[[gnu::noinline]] void* operator new(std::size_t size) {
  ++allocationCount;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc{};
}
// Both forms must accompany the replaced `new`, since memory from `malloc` has to go back to
// `free`.
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

namespace peerlink {
namespace {

/// A publish: descriptor, extension with service info, device capability, availability, our device information.
const ByteString serviceDiscovery = R"(
    03 0900 c1c2c3c4c5c6 07 00 00
    0e 1a00 07 0402 2a 1400 506f9a02 00 0200 901f 01 0100 06 03 0400 63686174
    0f 0900 00 0900 14 01 22 0000 08
    12 1300 05 1000 0e00 1910 1800 04 00ff00ff 11 51200000
    dd 0900 024d56 04 02 01000000)"_hex;

/// Records without variable parts: master indication, cluster, descriptor, device capability, device information.
const ByteString fixedRecords = R"(
    00 0200 8012
    01 0d00 80 07 a1a2a3a4a5a6 02 10270000
    03 0900 c1c2c3c4c5c6 07 00 00
    0f 0900 00 0900 14 01 22 0000 08
    dd 0900 024d56 04 02 01000000)"_hex;

std::size_t bareWalk(ByteView bytes) {
  constexpr std::size_t headerSize = 3;
  std::size_t count = 0;
  for (; bytes.size() >= headerSize; ++count) {
    // The length is little-endian and leaves out the header: `03 0900` gives 3 + 9 = 12 bytes to
    // the next attribute.
    const std::size_t size = headerSize + (bytes[1] | bytes[2] << 8);
    // A length beyond the end stops the walk uncounted, as `subspan` must not start past the end.
    if (size > bytes.size()) break;
    bytes = bytes.subspan(size);
  }
  return count;
}

std::size_t readList(ByteView bytes) {
  BinaryDecoder in{bytes};
  return NANAttribute::readList(in).size();
}

/// Without the list, so that only the records' own allocations count.
std::size_t readEach(ByteView bytes) {
  std::size_t count = 0;
  for (BinaryDecoder in{bytes}; !in.atEnd(); ++count) in.read<NANAttribute::Attribute>();
  return count;
}

void frame(benchmark::State& state, std::size_t (*countAttributes)(ByteView), ByteView bytes) {
  // Comes before the first reading of the count, so what this call allocates is left out.
  if (countAttributes(bytes) != bareWalk(bytes)) state.SkipWithError("an attribute was left out");
  const auto allocationsBefore = allocationCount;
  for (auto _ : state) {
    // Makes the compiler assume that the view has changed, or it could move the walk out of the
    // loop.
    benchmark::DoNotOptimize(bytes);
    benchmark::DoNotOptimize(countAttributes(bytes));
  }
  // Taken before the counter is added below, which allocates too.
  const auto allocations = static_cast<double>(allocationCount - allocationsBefore);
  state.counters["allocations"] = {allocations, benchmark::Counter::kAvgIterations};
}
BENCHMARK_CAPTURE(frame, serviceDiscoveryBareWalk, bareWalk, serviceDiscovery);
BENCHMARK_CAPTURE(frame, serviceDiscoveryAsList, readList, serviceDiscovery);
BENCHMARK_CAPTURE(frame, fixedRecordsBareWalk, bareWalk, fixedRecords);
BENCHMARK_CAPTURE(frame, fixedRecordsAsList, readList, fixedRecords);
BENCHMARK_CAPTURE(frame, fixedRecordsOneByOne, readEach, fixedRecords);

}  // namespace
}  // namespace peerlink
