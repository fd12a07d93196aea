#pragma once

#include <cstdint>
#include <map>

#include "platform/base/Enumeration.h"

namespace platform {

/// What can go wrong where a program meets the operating system.
enum class EdgeFault {
  fileWriteFails,
  fileWriteIsCut,  ///< The write fails after an append has left a part of its bytes, or a replacement is in place.
  driverRequestIsRefused,
  driverRequestIsLate,
  driverAnswerIsLost,   ///< The driver has carried the request out.
  connectionIsDropped,  ///< Both ends lose it, and a part of the message that was being written.
};
BOOST_DESCRIBE_ENUM(EdgeFault, fileWriteFails, fileWriteIsCut, driverRequestIsRefused, driverRequestIsLate,
                    driverAnswerIsLost, connectionIsDropped)

/// Lets the seed of a simulation decide faults in its files, its driver requests and its connections, wherever they are
/// used. There are none until a test asks for them, and never any on the host.
class EdgeFaults {
 public:
  static EdgeFaults& current();

  /// From now on, one in `opportunities` fails. With 0, none does.
  void setRate(EdgeFault fault, std::uint32_t opportunities) { kinds_[fault].opportunities = opportunities; }
  /// Tells how often the fault has happened.
  std::size_t count(EdgeFault fault) { return kinds_[fault].count; }

  /// The platform calls this at each opportunity, and makes the fault happen if the answer is true.
  static bool strikes(EdgeFault fault);

 private:
  struct Kind {
    std::uint32_t opportunities = 0;
    std::size_t count = 0;
  };

  std::map<EdgeFault, Kind> kinds_;
};

}  // namespace platform
