/*
 * Looks up users and their groups, in the host's databases or, for a simulated machine, in a set
 * that tests fill. The user of the current process comes from its identity and not from the
 * kernel, so simulated processes can differ in it.
 */
#include "platform/system/Users.h"

#include <grp.h>
#include <pwd.h>

#include <cerrno>
#include <set>
#include <vector>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Process.h"

namespace platform {
namespace {

/// The size of the buffer for the texts of one entry. Those of a group include the names of all its members.
constexpr std::size_t largestEntry = 256 * 1024;

struct SimulatedGroups {
  std::set<std::pair<std::uint32_t, std::string>> memberships;
};

// There are two ways to belong to a group: its entry lists the user's name, or it is the user's
// primary group. The list need not name the users of the second kind, so both are checked.
bool isMemberOfHostGroup(const Account& account, const std::string& name) {
  group entry{};
  group* found = nullptr;
  std::vector<char> texts(largestEntry);
  getgrnam_r(name.c_str(), &entry, texts.data(), texts.size(), &found);
  if (!found) return false;
  for (char** member = entry.gr_mem; *member != nullptr; ++member) {
    if (account.name == *member) return true;
  }
  return account.groupID == entry.gr_gid;
}

}  // namespace

std::uint32_t currentUserID() { return Process::current().identity().userID; }

std::optional<Account> hostAccount(std::uint32_t userID) {
  passwd entry{};
  passwd* found = nullptr;
  std::vector<char> texts(largestEntry);
  const int error = getpwuid_r(userID, &entry, texts.data(), texts.size(), &found);
  // The entry points into `texts`, so its strings are copied into the account before the buffer
  // goes away.
  if (found) return Account{entry.pw_name, entry.pw_gid, entry.pw_dir ? entry.pw_dir : ""};
  // A user who does not exist is no error for getpwuid_r(), which then returns 0. ENOENT stands
  // in, so that the caller finds a reason.
  setLastError(errorFromHost(error != 0 ? error : ENOENT));
  return std::nullopt;
}

bool isMemberOfGroup(std::uint32_t userID, const std::string& group) {
  auto& machine = Machine::current();
  if (machine.world.isSimulated()) return machine.the<SimulatedGroups>().memberships.contains({userID, group});
  const auto account = hostAccount(userID);
  return account && isMemberOfHostGroup(*account, group);
}

void addSimulatedUserToGroup(std::uint32_t userID, const std::string& group) {
  // Only a simulated machine consults this set. Adding the same user twice changes nothing.
  Machine::current().the<SimulatedGroups>().memberships.emplace(userID, group);
}

}  // namespace platform
