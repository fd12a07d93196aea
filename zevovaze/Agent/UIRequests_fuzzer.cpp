#include "testing/AgentNode.h"

namespace zevovaze {
namespace {

/// Sends the request with the arguments that come next in the input. A UUID stands for that of the client's join, which
/// no input could guess.
template <auto request>
void sendNext(UIProgram& client, msgport::Decoder& input) {
  const auto own = Overloaded{[&](const UUID&) { return client.uuid; }, [](const auto& value) { return value; }};
  std::apply([&](const auto&... argument) { client.send<request>(own(argument)...); },
             input.read<typename msgport::detail::SignatureOf<request>::Values>());
}

/// The input is a series of steps in the form of the wire: a request's place in `UIProxyRequests`, its arguments, and
/// the tenths of a second that pass. Whatever it holds, the agent must go on serving and end in good order.
void fuzz(ByteView bytes) {
  using Requests = msgport::detail::MethodsOf<UIProxyRequests>;
  constexpr auto requestCount = boost::mp11::mp_size<Requests>::value;
  constexpr int mostSteps = 16;

  Simulation simulation;
  AgentNode node{simulation};
  msgport::Decoder input{bytes};
  try {
    for (int step = 0; step < mostSteps; ++step) {
      boost::mp11::mp_with_index<requestCount>(input.read<std::uint8_t>() % requestCount, [&](auto place) {
        sendNext<boost::mp11::mp_at<Requests, decltype(place)>::pointer>(node.client, input);
      });
      simulation.runFor(100ms * input.read<std::uint8_t>());
      if (!node.presenter.questions.empty()) node.presenter.answer({.kind = wavepanes::Action::Kind::accept});
    }
  } catch (const msgport::Malformed&) {
    // The input has ended.
  }
  if (node.client.uiState() == 0 || node.terminateAgent() != EXIT_SUCCESS) std::abort();
}

}  // namespace
}  // namespace zevovaze

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  zevovaze::fuzz({data, size});
  return 0;
}
