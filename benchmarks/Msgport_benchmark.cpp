// A call and its reply between two processes, against the same bytes bounced over a bare local socket.

#include <future>

#include <benchmark/benchmark.h>

#include "benchmarks/BareSocket.h"
#include "platform/msgport/Listener.h"
#include "platform/queue/Process.h"

namespace platform::msgport {
namespace {

struct Echo {
  static constexpr std::string_view protocolName = "Echo";

  void echo(ByteString bytes, Reply<ByteString> reply) { reply(std::move(bytes)); }
};
BOOST_DESCRIBE_STRUCT(Echo, (), (echo))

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
