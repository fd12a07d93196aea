#include "platform/msgport/Listener.h"
#include "platform/queue/Simulation.h"

namespace platform::msgport {
namespace {

struct Everything {
  bool flag = false;
  Failure code{};
  double ratio = 0;
  std::array<std::uint8_t, 6> address{};
  std::vector<std::optional<std::string>> texts;
  std::variant<std::monostate, ByteString, crypto::SecretBytes> choice;
  Dictionary details;
};
BOOST_DESCRIBE_STRUCT(Everything, (), (flag, code, ratio, address, texts, choice, details))

struct Echo {
  static constexpr std::string_view protocolName = "Echo";

  void echo(Everything value, Reply<Everything> reply) { reply(std::move(value)); }
};
BOOST_DESCRIBE_STRUCT(Echo, (), (echo))

bool admit(const std::shared_ptr<Connection>& connection) {
  connection->setExportedObject(ExportedObject::as<Echo>(std::make_shared<Echo>()));
  connection->call<&Echo::echo>(Everything{}, [](const Answer<Everything>&) {});
  connection->resume();
  return true;
}

/// A simulation costs a thousand times as much as the decoder, so most damaged inputs meet only that.
bool isWorthAConversation(ByteView input) {
  try {
    Decoder{input}.read<Everything>();
    return true;
  } catch (const Malformed&) {
    const auto length = loadPrefix<std::uint32_t>(input);
    return length > 0U && length <= input.size();
  }
}

/// The input is tried as a whole conversation, and as the arguments and the result of well-framed calls.
void fuzz(ByteView input) {
  if (!isWorthAConversation(input)) return;
  Simulation simulation;
  auto listener = Listener::anonymous(SerialQueue{"server"}, admit);
  listener.resume();
  Transport::current().connect(listener.endpoint())->write(input);
  for (const auto& header : {frame::Header{frame::Call{"Echo", "echo", 1}}, frame::Header{frame::Return{1}}}) {
    const auto stream = Transport::current().connect(listener.endpoint());
    stream->write(*frame::make(frame::Hello{}));
    stream->write(frame::make(header, input).value_or(ByteString{}));
  }
  simulation.settle();
}

}  // namespace
}  // namespace platform::msgport

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  platform::msgport::fuzz({data, size});
  return 0;
}
