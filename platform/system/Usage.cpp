/*
 * Answers a question for help or version in one line and ends the program, or returns if there is
 * none.
 */
#include "platform/system/Usage.h"

#include <algorithm>
#include <filesystem>
#include <span>

#include <fmt/core.h>

namespace platform {

void answerUsageQuestion(int count, const char* const* arguments, std::string_view purpose) {
  const std::span words{arguments, static_cast<std::size_t>(count)};
  const auto isQuestion = [](std::string_view word) { return word == "--help" || word == "--version"; };
  // The question may stand anywhere among the words. An empty list returns here too, before
  // `front()` would need a first word.
  if (std::ranges::none_of(words, isQuestion)) return;
  fmt::print("{} {}: {}\n", std::filesystem::path{words.front()}.filename().string(), PEERLINK_VERSION, purpose);
  std::exit(EXIT_SUCCESS);
}

}  // namespace platform
