// A call and its reply between two processes, against the same bytes bounced over a bare local socket.

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <future>

#include <benchmark/benchmark.h>

#include "platform/msgport/Listener.h"
#include "platform/queue/Process.h"

namespace platform::msgport {
namespace {

struct Echo {
  static constexpr std::string_view protocolName = "Echo";

  void echo(ByteString bytes, Reply<ByteString> reply) { reply(std::move(bytes)); }
};
BOOST_DESCRIBE_STRUCT(Echo, (), (echo))

/// Another process, which shares a bare socket with this one, for as long as this lives.
class Child {
 public:
  explicit Child(const std::function<void(int socket)>& main) {
    socketpair(AF_UNIX, SOCK_STREAM, 0, sockets_.data());
    processID_ = fork();
    if (processID_ != 0) return;
    main(sockets_[1]);
    _exit(0);
  }

  ~Child() {
    kill(processID_, SIGKILL);
    waitpid(processID_, nullptr, 0);
    for (const int socket : sockets_) close(socket);
  }

  int socket() const { return sockets_[0]; }

 private:
  std::array<int, 2> sockets_{};
  int processID_ = 0;
};

void bareSocket(benchmark::State& state) {
  ByteString bytes(state.range());
  const Child server{[&](int socket) {
    while (recv(socket, bytes.data(), bytes.size(), MSG_WAITALL) > 0) send(socket, bytes.data(), bytes.size(), 0);
  }};
  for (auto _ : state) {
    send(server.socket(), bytes.data(), bytes.size(), 0);
    recv(server.socket(), bytes.data(), bytes.size(), MSG_WAITALL);
  }
}

[[noreturn]] void serveEchoes(int toParent) {
  auto listener = Listener::anonymous(SerialQueue{"server"}, [](const std::shared_ptr<Connection>& connection) {
    connection->setExportedObject(ExportedObject::as<Echo>(std::make_shared<Echo>()));
    connection->resume();
    return true;
  });
  listener.resume();
  const auto endpoint = encode(listener.endpoint());
  send(toParent, endpoint.data(), endpoint.size(), 0);
  Process::serve();
}

/// Each reply makes the next call, as a client does that lives on its queue.
void callRepeatedly(Connection& connection, ByteString bytes, int count, std::promise<void>& done) {
  if (count == 0) return done.set_value();
  connection.call<&Echo::echo>(std::move(bytes), [&connection, count, &done](Answer<ByteString> answer) {
    callRepeatedly(connection, std::get<ByteString>(std::move(answer)), count - 1, done);
  });
}

void msgportCall(benchmark::State& state) {
  const Child server{serveEchoes};
  ByteString endpoint(256);
  endpoint.resize(recv(server.socket(), endpoint.data(), endpoint.size(), 0));

  Process client{Machine::current(), Process::current().identity()};  // its thread ends before the next fork
  const Process::Scope scope{client};
  const auto connection = Connection::open(decode<Endpoint>(endpoint), SerialQueue{"client"});
  connection->resume();
  constexpr int batch = 1000;
  while (state.KeepRunningBatch(batch)) {
    std::promise<void> done;
    callRepeatedly(*connection, ByteString(state.range()), batch, done);
    done.get_future().wait();
  }
}

BENCHMARK(bareSocket)->Arg(64)->Arg(4096)->UseRealTime();
BENCHMARK(msgportCall)->Arg(64)->Arg(4096)->UseRealTime();

}  // namespace
}  // namespace platform::msgport
