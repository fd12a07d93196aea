#pragma once

#include <atomic>
#include <optional>
#include <string_view>

#include "platform/crypto/SecretBytes.h"
#include "platform/files/Descriptor.h"

/// Every text is named by its key in the table of `wavepanes`. What fills its gaps may come from a stranger, and so
/// loses the characters that could drive the terminal.
namespace wifimenu {

std::string text(std::string_view key, std::string_view first = {}, std::string_view second = {});
void say(std::string_view key, std::string_view first = {}, std::string_view second = {});
/// Writes to standard error and ends the program.
[[noreturn]] void fail(std::string_view key, std::string_view argument = {}, int status = 1);

/// Reads the user's answers from standard input, until another thread interrupts it for good.
class LineReader {
 public:
  LineReader();

  // Both block, and return none at the end of the input or after an interruption.
  std::optional<std::string> read(const std::string& prompt);
  /// A terminal does not show what is typed.
  std::optional<platform::crypto::SecretBytes> readSecret(const std::string& prompt);

  void interrupt();
  bool isInterrupted() const { return isInterrupted_; }

 private:
  std::optional<platform::crypto::SecretBytes> readLine(const std::string& prompt, bool isEchoed);
  std::optional<std::uint8_t> readByte();

  std::atomic<bool> isInterrupted_ = false;
  platform::Descriptor interruption_;
};

}  // namespace wifimenu
