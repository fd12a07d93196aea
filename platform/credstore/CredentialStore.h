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

/// Returns "unknown" for a status without a text.
std::string_view credentialStoreStatusDescription(CredentialStatus status);

/// A secret with its attributes. The first five attributes together identify the item.
struct CredentialItem {
  static constexpr bool isSecret = true;

  std::string accessGroup;
  std::string service;
  std::string account;
  std::string label;
  bool isSynchronizable = false;

  bool isInvisible = false;       ///< Tools that list a user's passwords must not show the item.
  bool isThisDeviceOnly = false;  ///< The item must not go into backups.
  std::optional<std::string> syncViewHint;
  crypto::SecretBytes data;

  bool operator==(const CredentialItem&) const = default;
};

/// An attribute that is not given matches every item.
struct CredentialQuery {
  std::optional<std::string> accessGroup;
  std::optional<std::string> service;
  std::optional<std::string> account;
  std::optional<std::string> label;
  std::optional<bool> isSynchronizable;
  bool ignoresCaseOfService = false;

  /// Returns a query that matches only this item.
  static CredentialQuery naming(const CredentialItem& item);
};

struct CredentialMatches {
  CredentialStatus status{};
  std::vector<CredentialItem> items;  ///< The oldest comes first. There are none after a failure.
};

/// The secrets of the current user, in the state directory. The data of each item is sealed together with its
/// attributes, under a random key that is kept in a directory of its own. A copy of the store alone therefore reveals
/// no secret, but whoever can read both as that user can read everything. Any thread and process may call.
namespace credstore {

/// This works also if the key is lost, whose items stay in case it comes back, or if the file of the items is damaged,
/// which is then set aside.
CredentialStatus add(const CredentialItem& item);
/// Replaces an item with the same identifying attributes.
CredentialStatus update(const CredentialItem& item);
/// The status is `damaged` if any matching item cannot be decrypted.
CredentialMatches copyMatching(const CredentialQuery& query);
/// This also removes items that cannot be decrypted.
CredentialStatus remove(const CredentialQuery& query);

/// The notice that is posted after a synchronizable item with this view hint has changed.
std::string viewChangeNotice(std::string_view view);

}  // namespace credstore
}  // namespace platform
