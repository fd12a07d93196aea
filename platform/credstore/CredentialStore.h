#pragma once

#include <string>

#include "platform/crypto/SecretBytes.h"

namespace platform {

enum class CredentialStatus : std::int32_t {
  success = 0,
  duplicateItem = -25299,
  itemNotFound = -25300,  ///< The store was read and holds no such item. No failure ever shows as this.
  unavailable = -25301,
  damaged = -25302,
};

/// "unknown" for a status without a text.
std::string_view credentialStoreStatusDescription(CredentialStatus status);

/// A secret with its attributes. The first five together name it.
struct CredentialItem {
  static constexpr bool isSecret = true;

  std::string accessGroup;
  std::string service;
  std::string account;
  std::string label;
  bool isSynchronizable = false;

  bool isInvisible = false;       ///< Not for tools that list a user's passwords.
  bool isThisDeviceOnly = false;  ///< Not for backups.
  std::optional<std::string> syncViewHint;
  crypto::SecretBytes data;

  bool operator==(const CredentialItem&) const = default;
};

/// An attribute that is not given matches any.
struct CredentialQuery {
  std::optional<std::string> accessGroup;
  std::optional<std::string> service;
  std::optional<std::string> account;
  std::optional<std::string> label;
  std::optional<bool> isSynchronizable;
  bool ignoresCaseOfService = false;

  /// Matches that item and no other.
  static CredentialQuery naming(const CredentialItem& item);
};

struct CredentialMatches {
  CredentialStatus status{};
  std::vector<CredentialItem> items;  ///< Oldest first; empty unless the status is success.
};

/// The secrets of the current user, in the state directory. The data of each item is sealed together with its
/// attributes, under a random key that lies in a directory of its own: a copy of the store alone tells nothing, but
/// whoever can read both as that user can read all. Any thread and process may call.
namespace credstore {

CredentialStatus add(const CredentialItem& item);
/// Replaces the item of the same name.
CredentialStatus update(const CredentialItem& item);
/// `damaged` when any match cannot be decrypted.
CredentialMatches copyMatching(const CredentialQuery& query);
/// Also removes items that cannot be decrypted.
CredentialStatus remove(const CredentialQuery& query);

/// The notice that is posted after a synchronizable item with this view hint has changed.
std::string viewChangeNotice(std::string_view view);

}  // namespace credstore
}  // namespace platform
