/*
 * Takes the user of the active session on seat0 from logind, or the simulated desktop's value, and
 * turns a negative result into none.
 */
#include "platform/desktop/Seat.h"

#include <systemd/sd-login.h>

#include "platform/desktop/SimulatedDesktop.h"
#include "platform/queue/Process.h"

namespace platform {

std::optional<std::uint32_t> activeUser() {
  if (World::current().isSimulated()) return SimulatedDesktop::of(Machine::current()).activeUser;
  uid_t userID = 0;
  return sd_seat_get_active("seat0", nullptr, &userID) >= 0 ? std::optional{userID} : std::nullopt;
}

}  // namespace platform
