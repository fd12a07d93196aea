#include "examples/wifimenu/Terminal.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <termios.h>

#include <csignal>
#include <cstdio>
#include <mutex>

#include "frameworks/wavepanes/Texts.h"
#include "platform/queue/Process.h"
#include "platform/text/Displayable.h"

namespace wifimenu {
namespace {

using platform::crypto::SecretBytes;

constexpr std::size_t longestLine = 1024;  // The rest of a longer one is dropped.

std::atomic<bool> isReadingSecret = false;
std::mutex ending;  // Both queues may notice the same failure. The first tells it.

/// This also drops what has been typed and not read, or half a password could appear at the shell's prompt.
void setEcho(bool isOn) {
  termios mode{};
  if (tcgetattr(STDIN_FILENO, &mode) != 0) return;
  mode.c_lflag = isOn ? mode.c_lflag | ECHO : mode.c_lflag & ~ECHO;
  tcsetattr(STDIN_FILENO, TCSAFLUSH, &mode);
}

void hideTyping(bool isHidden) {
  isReadingSecret = isHidden;
  setEcho(!isHidden);
  for (const int fatal : {SIGINT, SIGTERM, SIGQUIT}) {
    std::signal(fatal, [](int number) {
      if (isReadingSecret) setEcho(true);
      std::signal(number, SIG_DFL);
      std::raise(number);
    });
  }
  // A shell switches the echo on when it suspends the program.
  std::signal(SIGCONT, [](int) {
    if (isReadingSecret) setEcho(false);
  });
}

void print(const std::string& output, std::FILE* stream = stdout) {
  std::fputs(output.c_str(), stream);
  std::fflush(stream);
}

}  // namespace

std::string text(std::string_view key, std::string_view first, std::string_view second) {
  return wavepanes::localized(key, platform::displayable(first), platform::displayable(second));
}

void say(std::string_view key, std::string_view first, std::string_view second) {
  print(text(key, first, second) + '\n');
}

void fail(std::string_view key, std::string_view argument, int status) {
  ending.lock();
  if (isReadingSecret) {
    hideTyping(false);
    print("\n");
  }
  print(text(key, argument) + '\n', stderr);
  platform::Process::current().exit(status);
}

LineReader::LineReader() : interruption_{eventfd(0, EFD_CLOEXEC)} {}

std::optional<std::string> LineReader::read(const std::string& prompt) {
  const auto line = readLine(prompt, true);
  return line ? std::optional{std::string{platform::asText(line->bytes())}} : std::nullopt;
}

std::optional<SecretBytes> LineReader::readSecret(const std::string& prompt) {
  hideTyping(true);
  auto line = readLine(prompt, false);
  hideTyping(false);
  return line;
}

void LineReader::interrupt() {
  isInterrupted_ = true;
  eventfd_write(interruption_.get(), 1);
}

std::optional<SecretBytes> LineReader::readLine(const std::string& prompt, bool isEchoed) {
  if (isInterrupted_) return std::nullopt;
  // What was typed for an earlier question must not answer this one: it could be the password of another network.
  const bool isTerminal = tcflush(STDIN_FILENO, TCIFLUSH) == 0;
  print(prompt + ' ');
  SecretBytes line;
  auto byte = readByte();
  for (; byte && *byte != '\n'; byte = readByte()) {
    if (line.size() < longestLine) line.append(platform::bytesOf(*byte));
  }
  if (!isTerminal || !isEchoed || !byte) print("\n");
  if (byte) return line;
  return isInterrupted_ || line.empty() ? std::nullopt : std::optional{std::move(line)};
}

std::optional<std::uint8_t> LineReader::readByte() {
  pollfd watched[] = {{.fd = STDIN_FILENO, .events = POLLIN}, {.fd = interruption_.get(), .events = POLLIN}};
  while (poll(watched, std::size(watched), -1) < 0 && errno == EINTR) continue;
  std::uint8_t byte = 0;
  return !isInterrupted_ && ::read(STDIN_FILENO, &byte, 1) == 1 ? std::optional{byte} : std::nullopt;
}

}  // namespace wifimenu
