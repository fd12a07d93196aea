#pragma once

#include "platform/msgport/Listener.h"
#include "standins/radio/VirtualRadio.h"

namespace standins::radio {

/// Offers a radio to the other processes of its machine: as their driver, and to radioctl for changing its
/// surroundings. The radio must outlive the server's process.
class RadioServer {
 public:
  /// Listens and tells the machine so. Throws `std::system_error`, as when another radio is running.
  explicit RadioServer(VirtualRadio& radio);

 private:
  bool admitDriverClient(const std::shared_ptr<msgport::Connection>& connection);
  bool admitController(const std::shared_ptr<msgport::Connection>& connection);

  VirtualRadio& radio_;
  const SerialQueue queue_{"radio.server"};
  msgport::Listener driverListener_;
  msgport::Listener controlListener_;
};

}  // namespace standins::radio
