/*
 * Confines the process to given paths with a Landlock rule set. The set withholds every right that
 * `knownRights` reports, and `allow` gives some back for each path, so whatever no rule grants is
 * denied. All rules must be added before the set is enforced, since the confinement cannot be
 * undone.
 */
#include "platform/sandbox/Landlock.h"

#include <fcntl.h>
#include <linux/landlock.h>
#include <sys/prctl.h>
#include <sys/syscall.h>

#include "platform/errors/HostCall.h"
#include "platform/files/Descriptor.h"

namespace platform {
namespace {

using Rights = std::uint64_t;

constexpr Rights truncateRight = 1 << 14;  // The kernel headers of Debian 12 lack this right.
// The kernel refuses a rule that gives a plain file rights meant for directories, so `allow`
// reduces the rights of files to these.
constexpr Rights fileRights = LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_WRITE_FILE | truncateRight;
constexpr Rights readRights = LANDLOCK_ACCESS_FS_READ_FILE | LANDLOCK_ACCESS_FS_READ_DIR;
constexpr Rights writeRights = readRights | fileRights | LANDLOCK_ACCESS_FS_REMOVE_DIR |
                               LANDLOCK_ACCESS_FS_REMOVE_FILE | LANDLOCK_ACCESS_FS_MAKE_DIR |
                               LANDLOCK_ACCESS_FS_MAKE_REG | LANDLOCK_ACCESS_FS_MAKE_SOCK;

/// Returns every right to files that this kernel can withhold.
Rights knownRights() {
  const int version = checked(syscall(SYS_landlock_create_ruleset, nullptr, 0, LANDLOCK_CREATE_RULESET_VERSION),
                              "Landlock is not available");
  const Rights last = version == 1   ? LANDLOCK_ACCESS_FS_MAKE_SYM
                      : version == 2 ? LANDLOCK_ACCESS_FS_REFER
                                     : truncateRight;
  // Sets the highest right and all bits below it: version 1 ends at bit 12, which gives 0x1fff.
  return last | (last - 1);
}

void allow(const Descriptor& ruleset, const Path& path, Rights rights) {
  const auto status = Files::current().status(path);
  if (!status) return;
  const Descriptor target{checked(open(path.c_str(), O_PATH | O_CLOEXEC), path)};
  const landlock_path_beneath_attr rule{status->isDirectory ? rights : rights & fileRights, target.get()};
  checked(syscall(SYS_landlock_add_rule, ruleset.get(), LANDLOCK_RULE_PATH_BENEATH, &rule, 0), path);
}

}  // namespace

void confineWithLandlock(const FileAccess& access) {
  if (Files::current().list("/proc/self/task").size() != 1) throw std::runtime_error{"Other threads may be running"};

  const landlock_ruleset_attr withheld{knownRights()};
  const Descriptor ruleset{
      checked(syscall(SYS_landlock_create_ruleset, &withheld, sizeof withheld, 0), "Creating the rule set")};
  for (const auto& path : access.readable) allow(ruleset, path, readRights);
  // A rule may grant only rights that the set withholds. Before version 3 that excludes
  // `truncateRight`, and the unmasked rule would fail.
  for (const auto& path : access.writable) allow(ruleset, path, writeRights & withheld.handled_access_fs);
  // Without this, the kernel lets only a privileged process restrict itself.
  checked(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), "Giving up new privileges");
  checked(syscall(SYS_landlock_restrict_self, ruleset.get(), 0), "Enforcing the rule set");
}

bool isConfinedByLandlock() {
  // Opening for reading matters here, because Landlock does not check an `O_PATH` open.
  const Descriptor root{open("/", O_RDONLY | O_DIRECTORY | O_CLOEXEC)};
  return !root && errno == EACCES;
}

}  // namespace platform
