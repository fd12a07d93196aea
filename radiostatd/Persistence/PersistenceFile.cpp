/*
 * Keeps the daemon's state across restarts in an enciphered file with a key file beside it.
 * `PersistedState` is a dictionary of separately archived entries, and `PersistenceFile` moves it
 * to and from the disk. Reading tries the stored keys until one yields a proper root, and
 * remembers that key. Writing makes a new key and stores it ahead of the remembered one before it
 * replaces the state, so the two methods depend on each other through `currentKey_`.
 */
#include "radiostatd/Persistence/PersistenceFile.h"

namespace radiostatd {
namespace {

using crypto::AES256Key, crypto::SecretBytes;

constexpr auto buildIdentityKey = "RS_BUILD_VERSION_PERSIST_KEY";
/// The entries' forms may change with any build, so a file of another build is never read.
constexpr auto buildIdentity =
    "radiostat-" RADIOSTAT_VERSION "\"radiostat-" RADIOSTAT_VERSION "\"" __DATE__ " " __TIME__;

/// A fixed vector is sound here because no key is used twice.
constexpr crypto::CBCVector zeroVector{};

/// A key is a text of 32 ASCII characters, each with six random bits.
AES256Key makeObscureKey() {
  // The alphabet has 64 characters, and 256 is a multiple of 64, so the remainder favours none of
  // them. The byte 200, for example, gives index 8, an "I".
  constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  auto key = AES256Key::random();
  for (auto& byte : key.mutableBytes()) byte = alphabet[byte % alphabet.size()];
  return key;
}

// A read error is logged here, and then looks to the callers just like a file without content to
// give.
std::optional<ByteString> contentOf(const Path& path) {
  try {
    return Files::current().read(path);
  } catch (const FileError& error) {
    logger.logError("Failed to read {}", error.what());
    return std::nullopt;
  }
}

}  // namespace

PersistedState::PersistedState() : root_{{buildIdentityKey, buildIdentity}} {}

// Only the outer dictionary is opened here. The entries in it are still plain data, whose own
// kinds are checked when `get` unarchives them.
std::optional<PersistedState> PersistedState::fromRootArchive(ByteView root) {
  auto value = unarchive(root, {Value::Kind::dictionary, Value::Kind::data, Value::Kind::text});
  auto* entries = value ? value->get<Dictionary>() : nullptr;
  if (!entries) return std::nullopt;
  PersistedState state;
  // This also replaces the identity that the constructor put in, so `isOfThisBuild` judges the
  // build that wrote the file and not the one that runs.
  state.root_ = std::move(*entries);
  return state;
}

bool PersistedState::isOfThisBuild() const { return root_[buildIdentityKey] == buildIdentity; }

Value PersistedState::get(const PersistedEntry& entry) const {
  const auto* bytes = root_[entry.key].get<ByteString>();
  if (!bytes) return {};
  logger.logDebug("{} size: {}", entry.key, bytes->size());
  auto value = unarchive(*bytes, entry.kinds);
  if (!value) logger.logError("Failed to unarchive {}", entry.key);
  return std::move(value).value_or(Value{});
}

std::optional<std::size_t> PersistedState::sizeOf(const PersistedEntry& entry) const {
  const auto* bytes = root_[entry.key].get<ByteString>();
  return bytes ? std::optional{bytes->size()} : std::nullopt;
}

PersistenceFile::PersistenceFile(const Path& directory) : path_{directory / "t.out"}, keyPath_{directory / "t.key"} {}

// A status that cannot be had counts as no file.
bool PersistenceFile::exists() const {
  try {
    return Files::current().status(path_).has_value();
  } catch (const FileError&) {
    return false;
  }
}

std::variant<PersistedState, PersistenceFile::Failure> PersistenceFile::read() {
  logger.log("Reading persistence file {}", path_.string());
  const auto cipherText = contentOf(path_);
  if (!cipherText) return Failure::noFile;
  // Without a key file there are no bytes, so the loop below does not run and the result is
  // `noKey`.
  const auto keys = SecretBytes::adopt(contentOf(keyPath_).value_or(ByteString{}));

  auto failure = Failure::noKey;
  // Takes the keys in the order in which `write` stored them, the newest first. A remainder
  // shorter than a key is ignored.
  for (auto rest = keys.bytes(); rest.size() >= AES256Key::size(); rest = rest.subspan(AES256Key::size())) {
    const auto key = *AES256Key::fromBytes(rest.first(AES256Key::size()));
    // A wrong key gives valid padding once in 256 times, so only the root tells which key is right.
    const auto root = crypto::decryptCBC(key, zeroVector, *cipherText);
    if (auto state = root ? PersistedState::fromRootArchive(root->bytes()) : std::nullopt) {
      // The next write has to store this key as the older one, since it opens the file that is in
      // place until then.
      currentKey_ = key;
      return *std::move(state);
    }
    // The failures are declared in the order of progress, so the maximum reports the key that came
    // furthest. If one key fails to decipher and the other gives a bad root, the result is
    // `unreadableRoot`.
    failure = std::max(failure, root ? Failure::unreadableRoot : Failure::cipherFailed);
  }
  return failure;
}

// The key file must be replaced first. If the daemon dies between the two replacements, the old
// state file is still opened by the second key. `currentKey_` changes only once the new state file
// is in place, so a write that failed earlier can be repeated without losing the key of the old
// file.
bool PersistenceFile::write(const PersistedState& state) {
  const auto nextKey = makeObscureKey();
  SecretBytes keys{nextKey.bytes()};
  keys.append(currentKey_.bytes());
  const auto cipherText = crypto::encryptCBC(nextKey, zeroVector, state.rootArchive());
  try {
    auto& files = Files::current();
    files.replace(keyPath_, keys.bytes(), Files::privateFile);
    files.replace(path_, cipherText, Files::privateFile);
    currentKey_ = nextKey;
    logger.logDebug("Wrote persistence file {}", path_.string());
    return true;
  } catch (const FileError& error) {
    logger.logError("Failed to persist! Failed to write persistence file {}", error.what());
    // The disk may fail after the new file is in place, which no other key opens.
    if (contentOf(path_) == cipherText) currentKey_ = nextKey;
    return false;
  }
}

void PersistenceFile::removeUnfinishedWrites() const {
  try {
    Files::current().removeDrafts(path_.parent_path());
  } catch (const FileError& error) {
    logger.logError("Failed to remove an unfinished write: {}", error.what());
  }
}

void PersistenceFile::setAside() const {
  const auto aside = Path{path_} += ".damaged";
  try {
    Files::current().rename(path_, aside);
    logger.logError("The damaged persistence file is now {}", aside.string());
  } catch (const FileError& error) {
    logger.logError("Failed to set the damaged persistence file aside: {}", error.what());
  }
}

// The key file stays behind, and the next write replaces it.
void PersistenceFile::remove() const {
  try {
    Files::current().remove(path_);
  } catch (const FileError& error) {
    logger.logError("Error removing file at path: {}", error.what());
  }
}

}  // namespace radiostatd
