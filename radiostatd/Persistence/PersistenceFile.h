#pragma once

#include "platform/crypto/AES.h"
#include "platform/files/Files.h"
#include "platform/value/Archive.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// One thing that outlives a restart: its key in the persistence file, and the kinds that its reader accepts.
struct PersistedEntry {
  std::string_view key;
  KindSet kinds;
};

namespace persisted {

using Kind = Value::Kind;
inline constexpr KindSet counters = KindSet{Kind::dictionary, Kind::date, Kind::text} | KindSet::numbers();
inline constexpr KindSet records = counters | KindSet{Kind::array, Kind::boolean, Kind::data};

inline constexpr PersistedEntry usage{"RS_PERSIST_USAGE", counters};
inline constexpr PersistedEntry messageStore{"RS_PERSIST_MESSAGE_STORE", records};
inline constexpr PersistedEntry processRegistration{"RS_PERSIST_PROCESS_REGISTRATION", records};
inline constexpr PersistedEntry queryableHandlers{"RS_PERSIST_QUERYABLE_HANDLERS", records};
inline constexpr PersistedEntry populator{"RS_PERSIST_COUNTERTAPER_REGISTRATIONS", records};
inline constexpr PersistedEntry slowRecoveryBudget{"RS_PERSIST_DPS_WD_BUDGET", counters};
inline constexpr PersistedEntry captiveServer{"RS_PERSIST_DNS_PERSISTDATA", {Kind::text}};
inline constexpr PersistedEntry quickRecoveryBudget{"RS_PERSIST_DPS_QUICK_RECOVERY_WD_BUDGET", counters};
inline constexpr PersistedEntry quickRecoveryStatistics{"RS_PERSIST_DPS_QUICK_RECOVERY_STATS", counters};
inline constexpr PersistedEntry infraInterface{"RS_PERSIST_INFRA_INTERFACE", {Kind::text}};
inline constexpr PersistedEntry chipSet{"RS_PERSIST_CHIPSET", {Kind::text}};

}  // namespace persisted

/// What the persistence file holds. Each entry is an archive of its own, so one that cannot be read loses no other.
class PersistedState {
 public:
  /// Has no entries, and belongs to this build.
  PersistedState();
  /// None unless `root` is what `rootArchive()` gives.
  static std::optional<PersistedState> fromRootArchive(ByteView root);

  ByteString rootArchive() const { return archive(root_); }
  bool isOfThisBuild() const;

  void put(const PersistedEntry& entry, const Value& value) { root_.set(entry.key, archive(value)); }
  /// Null when the entry is absent or cannot be read.
  Value get(const PersistedEntry& entry) const;
  /// The length of the entry's archive; none when it is absent.
  std::optional<std::size_t> sizeOf(const PersistedEntry& entry) const;

 private:
  Dictionary root_;
};

/// The file t.out, which holds the daemon's state enciphered with AES-256-CBC under a key that is new at each write.
/// The key file beside it holds that key and the one before, and is written first: whenever the daemon dies, one of
/// the two fits.
class PersistenceFile {
 public:
  enum class Failure { noFile, noKey, cipherFailed, unreadableRoot };

  /// Where the file of a daemon with that home lies.
  static Path directoryIn(const Path& home) { return home / ".local/state" / daemonIdentifier / ".rs"; }

  explicit PersistenceFile(const Path& directory);

  bool exists() const;
  std::variant<PersistedState, Failure> read();
  /// A failure is logged, gives false and leaves the old file readable.
  bool write(const PersistedState& state);
  /// Each daemon that is killed while it writes leaves a file behind.
  void removeUnfinishedWrites() const;
  /// Renames a damaged file to t.out.damaged, so that the next write does not destroy the evidence.
  void setAside() const;
  void remove() const;

 private:
  const Path path_;
  const Path keyPath_;
  crypto::AES256Key currentKey_;  ///< The key of the file that is in place.
};

}  // namespace radiostatd
