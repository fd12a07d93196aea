#pragma once

#include <atomic>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/queue/World.h"

namespace platform {

/// One computer. It owns what its processes share and what outlives them: service names, files and notices.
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

/// One running program. It owns what a program has once, such as its main queues and settings. The host has one
/// process, which is never destroyed. A test makes as many as it likes, and destroying one kills it.
class Process final : public Singletons {
 public:
  struct Identity {
    std::string executable;  ///< The program's absolute path.
    std::uint32_t userID = 0;
    std::uint32_t groupID = 0;
    int processID = 0;  ///< With 0 the machine assigns the next free one.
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

  /// Returns the process of the running task, or the host's process outside any task.
  static Process& current();

  const Identity& identity() const { return identity_; }
  std::string name() const;  ///< Returns the last part of the program's path.
  std::optional<std::string> environment(std::string_view variable) const;

  /// Does `work` at once, as this process's `main()` would.
  template <class F>
  decltype(auto) run(F work) {
    const Scope scope{*this};
    return work();
  }

  /// Keeps an object alive, as a local variable of `main()` would. It is released when the process ends, before the
  /// singletons.
  void keep(std::shared_ptr<void> object);

  /// Blocks for ever. The host's `main()` calls this once it has handed its work to the queues.
  [[noreturn]] static void serve();

  /// Ends the process from within. As with `_Exit`, no destructor has an effect outside the process.
  [[noreturn]] void exit(int status);

  /// Ends the process from outside, as SIGKILL does. Destructors run only to free memory. Code that reaches other
  /// processes checks `hasEnded()`, so that they see nothing but what the kernel would show them: a closed connection.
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
