#pragma once

#include <gmock/gmock.h>

#include "PeerFabric/MorvaneDevice/MorvaneDevice.h"
#include "platform/log/Log.h"
#include "platform/queue/Simulation.h"
#include "standins/radio/VirtualRadio.h"

namespace peerlink {

/// A device on a virtual radio, in a simulation of its own, with two access points in range.
class DeviceTest : public testing::Test {
 protected:
  using Role = standins::radio::Role;
  using Request = platform::drvbus::Request;

  platform::Simulation simulation;
  platform::LogCapture log;
  standins::radio::VirtualRadio& radio = standins::radio::VirtualRadio::start(
      {.networks{{"home", {2, 0, 0, 0, 0, 1}, 52, "secret"}, {"cafe", {2, 0, 0, 0, 0, 2}, 6}}});
  platform::net::Stack& stack = platform::net::Stack::current();
  std::shared_ptr<MorvaneDevice> device = MorvaneDevice::make();
};

}  // namespace peerlink
