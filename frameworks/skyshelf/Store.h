#pragma once

#include <map>

#include "frameworks/wavekit/RdNetwork.h"
#include "platform/files/Files.h"
#include "platform/value/Value.h"

namespace skyshelf {

/// What a store holds about one network.
struct Entry {
  platform::Date modifiedAt;
  /// An entry without a record (a tombstone) says that the network was removed. A network that has no entry at all was
  /// not, so a lost or emptied file removes nothing from any machine.
  std::optional<platform::Dictionary> record;
  /// What the network had on this machine when the cloud removed it. Only the file of a client says so.
  wavekit::Security formerSecurity = wavekit::Security::none;

  bool operator==(const Entry&) const = default;
};

/// The key is the network's name.
using Entries = std::map<std::string, Entry>;

/// Beyond this number, a store drops the entries that were modified longest ago.
inline constexpr std::size_t mostEntries = 1024;

/// Returns the entries of a store's file, or none if the text is not one. An entry of the wrong form is left out.
///
///     {"Attic": {"ModifiedAt": {"$date": "2026-01-01T00:00:00Z"}, "Record": {"SSID_STR": "Attic"}}}
std::optional<Entries> parseEntries(std::string_view text);

/// A missing file has no entries. Throws `FileError`, also for a file that is not a store, so that it is not replaced.
Entries readEntries(const platform::Path& file);
/// Only the user can read the file. Throws `FileError`.
void writeEntries(const platform::Path& file, Entries entries);

/// The folder that stands for the user's cloud account: the one that MORVANE_CLOUD names, which several machines can
/// share, or else skyshelf/account of the state directory.
platform::Path accountFolder();

enum class StoreKind { current, legacy };
/// Nothing here writes the legacy store, which older systems have left behind.
platform::Path storeFile(StoreKind kind = StoreKind::current);

}  // namespace skyshelf
