#pragma once

#include <atomic>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/queue/World.h"

namespace platform {

/// One computer. What its processes share and what outlives them (service names, files, notices) hangs on it.
class Machine final : public Singletons {
 public:
  Machine(World& world, std::string name) : world{world}, name{std::move(name)} {}
  ~Machine() { releaseSingletons(); }

  static Machine& current();

  World& world;
  const std::string name;

 private:
  friend class Process;
  std::atomic<int> lastProcessID_ = 100;
};

/// One running program, with what it has once: its main queues, settings, radio. The host has one, which is never
/// destroyed; a test makes as many as it likes, and destroying one kills it.
class Process final : public Singletons {
 public:
  struct Identity {
    std::string executable;  ///< The program's absolute path.
    std::uint32_t userID = 0;
    std::uint32_t groupID = 0;
    int processID = 0;  ///< 0: the machine's next one.
    std::map<std::string, std::string, std::less<>> environment;
  };

  /// Makes a process the current one of this thread, for as long as it lives.
  class Scope {
   public:
    explicit Scope(Process& process);
    Scope(const Scope&) = delete;
    ~Scope();

   private:
    Process* outer_;
  };

  Process(Machine& machine, Identity identity);
  ~Process() { kill(); }

  /// That of the running task, else the host's.
  static Process& current();

  const Identity& identity() const { return identity_; }
  std::string name() const;  ///< The last part of the program's path.
  std::optional<std::string> environment(std::string_view variable) const;

  /// Does `work` at once, as this process's `main()` would.
  template <class F>
  decltype(auto) run(F work) {
    const Scope scope{*this};
    return work();
  }

  /// Holds what `main()` would hold. It goes when the process ends, before the singletons.
  void keep(std::shared_ptr<void> object);

  /// Where `main()` stays once it has handed its work to the queues. Only for the host's process.
  [[noreturn]] static void serve();

  /// Ends the process from within, without running destructors that anybody could notice.
  [[noreturn]] void exit(int status);

  /// Ends the process from outside, as SIGKILL does. Destructors run only to give memory back: a service that
  /// reaches other processes asks `hasEnded()` and lets nothing out but what the kernel would, a closed connection.
  void kill(int status = 137);

  bool hasEnded() const { return status_ != running; }
  std::optional<int> exitStatus() const { return hasEnded() ? std::optional{status_.load()} : std::nullopt; }

  Machine& machine;

 private:
  friend class SerialQueue;
  static constexpr int running = -1;

  std::shared_ptr<Lane> makeLane(const std::string& label);

  Identity identity_;
  std::atomic<int> status_ = running;
  std::mutex mutex_;
  std::vector<std::weak_ptr<Lane>> lanes_;
  std::vector<std::shared_ptr<void>> kept_;
};

}  // namespace platform
