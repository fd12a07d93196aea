#include "platform/drvbus/CountertapRecords.h"
#include "platform/queue/Simulation.h"
#include "platform/radioport/RadioProtocol.h"
#include "testing/Arbitrary.h"
#include "testing/RadioHost.h"

namespace standins::radio {
namespace {

using drvbus::Request;
using radioport::RadioProtocol;

struct DeafObserver final : radioport::RadioObserver {
  void interfaces(const radioport::InterfaceTable&) override {}
  void event(Role, drvbus::Event, const ByteString&) override {}
};

/// Takes the place of a connection.
struct DirectCaller {
  template <auto method>
  void call(auto... argument) {
    (*session.*method)(std::move(argument)...);
  }

  std::unique_ptr<RadioProtocol> session;
};

/// Returns a request of any size, which is zero but for a few runs of bytes, since most records are long.
radioport::RequestCall makeRequest(Arbitrary& input) {
  constexpr std::int32_t numberCount = 512;
  const auto number = static_cast<std::int32_t>(input.choose(256) + 256 * input.choose(numberCount / 256));
  ByteString record(input.make<bool>() ? input.make<std::uint16_t>() : radioport::largestRequest);
  for (const auto& [offset, bytes] : input.make<std::vector<std::pair<std::uint16_t, ByteString>>>()) {
    if (offset < record.size()) copyPrefix(MutableBytes{record}.subspan(offset), bytes);
  }
  return {
      .number = number == 0 ? drvbus::statistics::sampleRequest : Request{number},
      .value = input.make<std::int32_t>(),
      .input = crypto::SecretBytes{ByteView{record}},
      .outputCapacity = input.make<bool>() ? input.make<std::uint16_t>() : std::uint32_t{radioport::largestRequest}};
}

/// The input is a series of calls that a process makes to a radio with both links switched on.
void fuzz(Arbitrary input) {
  Simulation simulation;
  RadioHost host{simulation, {.networks = {{.ssid = "a", .bssid = {2}, .channel = 6}}}};
  host.enableNAN();
  host.setLinkUp(Role::fennel);
  DirectCaller radio{host.radio.openSession(std::make_shared<DeafObserver>())};
  constexpr int mostSteps = 30;
  for (int step = 0; step < mostSteps && !input.atEnd(); ++step) {
    host.process.run([&] {
      if (input.choose(4) == 3) return input.call<RadioProtocol>(radio);
      auto call = makeRequest(input);
      for (const auto role : {Role::infrastructure, Role::fennel, Role::nan}) {
        for (const auto direction : {Direction::set, Direction::get}) {
          call.role = role;
          call.direction = direction;
          radio.session->request(call, {});
        }
      }
    });
    simulation.runFor(input.make<bool>() ? 1s : 0s);
  }
}

}  // namespace
}  // namespace standins::radio

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  standins::radio::fuzz(platform::Arbitrary{{data, size}});
  return 0;
}
