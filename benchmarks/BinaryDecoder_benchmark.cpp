/*
 * Times the decoding of packed records from random bytes in two ways: field by field through a
 * struct's description, and by copies from fixed offsets. Both loops cover 1000 records an
 * iteration, so the gap between their times is what the decoder adds.
 */
#include <benchmark/benchmark.h>

#include "PeerFabric/Bytes/BinaryDecoder.h"
#include "platform/queue/Random.h"

namespace peerlink {
namespace {

struct Sample {
  std::uint8_t instance{};
  std::array<std::uint8_t, 6> address{};
  std::uint16_t control{};
  std::uint32_t counter{};
  std::uint64_t time{};
};
BOOST_DESCRIBE_STRUCT(Sample, (), (instance, address, control, counter, time))

constexpr std::size_t sampleSize = 21;

ByteString thousandSamples() {
  ByteString bytes(1000 * sampleSize);
  platform::fillRandom(bytes);
  return bytes;
}

void byDecoder(benchmark::State& state) {
  const auto bytes = thousandSamples();
  for (auto _ : state) {
    for (BinaryDecoder in{bytes}; !in.atEnd();) {
      auto sample = in.read<Sample>();
      benchmark::DoNotOptimize(sample);
    }
  }
}
BENCHMARK(byDecoder);

void byHand(benchmark::State& state) {
  const auto bytes = thousandSamples();
  for (auto _ : state) {
    // Compares what is left, so a short tail would be skipped: with 21000 bytes the last record
    // starts at 20979, and at 21000 nothing remains.
    for (std::size_t at = 0; bytes.size() - at >= sampleSize; at += sampleSize) {
      Sample sample;
      // The fields are copied singly because the bytes are packed, while the struct has padding:
      // `control` is at 7 here, but at 8 in memory.
      std::memcpy(&sample.instance, &bytes[at], 1);
      std::memcpy(&sample.address, &bytes[at + 1], 6);
      std::memcpy(&sample.control, &bytes[at + 7], 2);
      std::memcpy(&sample.counter, &bytes[at + 9], 4);
      std::memcpy(&sample.time, &bytes[at + 13], 8);
      benchmark::DoNotOptimize(sample);
    }
  }
}
BENCHMARK(byHand);

}  // namespace
}  // namespace peerlink
