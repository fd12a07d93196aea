#include "platform/queue/Process.h"

#include <pthread.h>
#include <unistd.h>

#include <filesystem>

#include <openssl/crypto.h>

namespace platform {
namespace {

thread_local Process* currentProcess = nullptr;

Process::Identity hostIdentity() {
  std::error_code unknown;
  Process::Identity identity{std::filesystem::read_symlink("/proc/self/exe", unknown), geteuid(), getegid(), getpid()};
  for (char** entry = environ; *entry != nullptr; ++entry) {
    const std::string_view assignment{*entry};
    if (const auto sign = assignment.find('='); sign != std::string_view::npos) {
      identity.environment.emplace(assignment.substr(0, sign), assignment.substr(sign + 1));
    }
  }
  return identity;
}

/// The host's process is never destroyed, because its queues keep working while the program exits.
Process* makeHostProcess() { return new Process{*new Machine{World::host(), "localhost"}, hostIdentity()}; }

}  // namespace

World& World::current() { return Machine::current().world; }
Machine& Machine::current() { return Process::current().machine; }

Process& Process::current() {
  if (currentProcess != nullptr) return *currentProcess;
  static std::atomic<Process*> host = [] {
    OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);  // The queues may need it until the very end.
    auto* const first = makeHostProcess();
    // A forked child has none of the queues' threads, and whatever it sent on a connection would confuse its parent's
    // conversation. To the child, the parent's process has therefore ended, and it begins as a new one, also if one of
    // the parent's tasks has forked it.
    pthread_atfork(nullptr, nullptr, [] {
      auto* const parent = host.exchange(makeHostProcess());
      parent->status_ = EXIT_SUCCESS;
      if (currentProcess == parent) currentProcess = nullptr;
    });
    return first;
  }();
  return *host;
}

Process::Scope::Scope(Process& process) : outer_{std::exchange(currentProcess, &process)} {}
Process::Scope::~Scope() { currentProcess = outer_; }

Process::Process(Machine& machine, Identity identity) : machine{machine}, identity_{std::move(identity)} {
  if (identity_.processID == 0) identity_.processID = ++machine.lastProcessID_;
}

std::string Process::name() const { return identity_.executable.substr(identity_.executable.rfind('/') + 1); }

std::optional<std::string> Process::environment(std::string_view variable) const {
  const auto found = identity_.environment.find(variable);
  return found != identity_.environment.end() ? std::optional{found->second} : std::nullopt;
}

void Process::keep(std::shared_ptr<void> object) {
  const std::lock_guard lock{mutex_};
  kept_.push_back(std::move(object));
}

void Process::serve() {
  for (;;) pause();
}

void Process::exit(int status) {
  status_ = status;
  machine.world.reap(*this);
  throw Ended{};
}

void Process::kill(int status) {
  const Scope scope{*this};
  std::vector<std::shared_ptr<Lane>> lanes;
  {
    const std::lock_guard lock{mutex_};
    if (!hasEnded()) status_ = status;
    for (const auto& lane : std::exchange(lanes_, {})) {
      if (auto open = lane.lock()) lanes.push_back(std::move(open));
    }
  }
  machine.world.close(lanes);
  while (!kept_.empty()) kept_.pop_back();
  releaseSingletons();
}

std::shared_ptr<Lane> Process::makeLane(const std::string& label) {
  auto lane = machine.world.makeLane(label);
  const std::lock_guard lock{mutex_};
  if (hasEnded()) {
    machine.world.close({&lane, 1});
  } else {
    std::erase_if(lanes_, [](const auto& known) { return known.expired(); });
    lanes_.push_back(lane);
  }
  return lane;
}

}  // namespace platform
