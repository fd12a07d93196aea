// Two machines have a word with each other, without a network between them.
//
//     chat publish   NAME SERVICE ANSWER...   offers SERVICE and gives the answers in turn, until it is stopped
//     chat subscribe NAME SERVICE LINE...     finds SERVICE, says its lines, and ends with the answer to the last

#include "frameworks/hopkit/WiFiAwarePublisher.h"
#include "frameworks/hopkit/WiFiAwareSubscriber.h"
#include "platform/base/TextForm.h"
#include "platform/queue/Process.h"
#include "platform/queue/Timer.h"

namespace {

using namespace hopkit;
using namespace platform;

/// What both sides have: a name, a service, their lines, and the queue on which all their handlers run.
class Speaker {
 public:
  explicit Speaker(std::span<char*> arguments)
      : name{arguments[0]}, service{arguments[1]}, lines{arguments.begin() + 2, arguments.end()} {}
  virtual ~Speaker() = default;

  void begin() {
    queue.async([this] { start(); });
  }

 protected:
  virtual void start() = 0;

  void tell(std::string_view news) const {
    fmt::print("  {:>6}  {}\n", name, news);
    std::fflush(stdout);
  }

  /// A daemon that is just coming up gets a few seconds.
  void ended(const Error& error) {
    if (error == Error{msgport::Failure::noSuchService} && now() < patienceEnd_) {
      return Timer::scheduleOneShot(10ms, queue, [this] { start(); });
    }
    tell(error.description());
    Process::current().exit(EXIT_FAILURE);
  }

  /// Says so if a message was refused, for example because it is too long.
  Completion refusalTeller() const {
    return [this](const std::optional<Error>& refusal) {
      if (refusal) tell(refusal->description());
    };
  }

  /// Whatever a neighbour sends, it does not get to drive the terminal.
  static std::string printable(std::string_view text) {
    std::string result{text};
    std::erase_if(result, [](char character) { return character < ' ' || character > '~'; });
    return result;
  }

  const std::string name;
  const std::string service;
  const std::vector<std::string> lines;
  const SerialQueue queue{"chat"};

 private:
  const TimePoint patienceEnd_ = now() + 10s;
};

class Host final : public Speaker {
 public:
  using Speaker::Speaker;

 private:
  void start() override {
    publisher_.emplace(
        WiFiAwarePublishConfiguration{.serviceName = service, .serviceSpecificInfo = {{.instanceName = name}}}, queue,
        WiFiAwarePublisher::Handlers{.started = [this](auto) { tell(fmt::format("offers \"{}\"", service)); },
                                     .receivedMessage = [this](const auto& message) { answer(message); },
                                     .ended = [this](const auto& error) { ended(error); }});
  }

  void answer(const WiFiAwareMessage& message) {
    tell(fmt::format("hears \"{}\"", printable(asText(message.data))));
    publisher_->sendMessage(message.sender, asBytes(lines[nextLine_++ % lines.size()]), refusalTeller());
  }

  std::optional<WiFiAwarePublisher> publisher_;
  std::size_t nextLine_ = 0;
};

class Guest final : public Speaker {
 public:
  using Speaker::Speaker;

 private:
  void start() override {
    waitingSince_ = now();
    subscriber_.emplace(
        WiFiAwareSubscribeConfiguration{.serviceName = service}, queue,
        WiFiAwareSubscriber::Handlers{.started = [this](auto) { tell(fmt::format("looks for \"{}\"", service)); },
                                      .found = [this](const auto& result) { greet(result); },
                                      .receivedMessage = [this](const auto& message) { hear(message); },
                                      .ended = [this](const auto& error) { ended(error); }});
  }

  void greet(const WiFiAwareDiscoveryResult& result) {
    if (host_) return;
    host_ = WiFiAwarePeer::of(result);
    const auto info = result.serviceSpecificInfo.value_or(WiFiAwarePublishServiceSpecificInfo{});
    tell(fmt::format("finds {} at {}, {} dBm, after {}", printable(info.instanceName.value_or("somebody")),
                     result.publisherAddress, result.rssi, waited()));
    speak();
  }

  void hear(const WiFiAwareMessage& message) {
    if (message.sender != host_) return;
    tell(fmt::format("hears \"{}\" ({} there and back)", printable(asText(message.data)), waited()));
    if (nextLine_ == lines.size()) Process::current().exit(EXIT_SUCCESS);
    speak();
  }

  void speak() {
    waitingSince_ = now();
    // Messages are not encrypted, so anyone nearby can read this.
    subscriber_->sendMessage(*host_, asBytes(lines[nextLine_++]), refusalTeller());
    // Nobody reports that a message or its answer was lost.
    silence_ = {30s, queue, [this] {
                  tell("hears nothing more");
                  Process::current().exit(EXIT_FAILURE);
                }};
  }

  std::string waited() const { return fmt::format("{:.1f} ms", (now() - waitingSince_).fractionalSeconds() * 1000); }

  std::optional<WiFiAwareSubscriber> subscriber_;
  std::optional<WiFiAwarePeer> host_;
  std::size_t nextLine_ = 0;
  TimePoint waitingSince_;
  Timer silence_;
};

template <class Side>
[[noreturn]] void play(std::span<char*> arguments) {
  Side side{arguments};
  side.begin();
  Process::serve();
}

}  // namespace

int main(int argc, char** argv) {
  const std::span arguments{argv, argv + argc};
  const std::string_view verb = argc >= 5 ? argv[1] : "";
  if (verb == "publish") play<Host>(arguments.subspan(2));
  if (verb == "subscribe") play<Guest>(arguments.subspan(2));
  fmt::print(stderr, "usage: chat publish|subscribe NAME SERVICE LINE...\n");
  return 2;
}
