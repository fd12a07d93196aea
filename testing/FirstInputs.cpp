#include <fstream>
#include <span>

#include "testing/Hex.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size);

/// Stands in for libFuzzer. It gives a fuzz target an empty input, and then each line of the file that is named, which
/// may be missing.
int main(int count, const char* const* arguments) {
  LLVMFuzzerTestOneInput(nullptr, 0);
  for (const auto* path : std::span{arguments, static_cast<std::size_t>(count)}.subspan(1)) {
    std::ifstream seeds{path};
    for (std::string line; std::getline(seeds, line);) {
      const auto input = operator""_hex(line.c_str(), line.size());
      LLVMFuzzerTestOneInput(input.data(), input.size());
    }
  }
}
