#include "platform/msgport/Entitlements.h"

#include "platform/log/LogHandle.h"
#include "platform/queue/Process.h"
#include "platform/system/Directories.h"
#include "platform/system/Setting.h"

namespace platform::msgport {
namespace {

constexpr LogHandle tableLogger{"morvanesys.msgport", "entitlements"};

/// One entry of the table.
struct Grant {
  Path program;
  std::optional<std::uint32_t> user;
  Dictionary entitlements;
};

Grant grantFrom(const Setting& entry) {
  entry.required().allowOnly({"Program", "User", "Entitlements"});
  Grant grant{*entry["Program"].required().text(), {}, *entry["Entitlements"].required().object()};
  if (!grant.program.is_absolute()) entry["Program"].reject("an absolute path");
  // A "User" of null is a mistake, and must not be taken for "every user".
  if (entry.object()->contains("User")) grant.user = entry["User"].required().integer<std::uint32_t>();
  return grant;
}

std::vector<Grant> grantsFrom(std::string_view text) {
  std::vector<Grant> grants;
  try {
    const auto table = Setting::fromText(entitlementTablePath(), text);
    table.allowOnly({"Clients"});
    for (const auto& entry : table["Clients"].elements()) {
      try {
        grants.push_back(grantFrom(entry));
      } catch (const SettingError& error) {
        tableLogger.logError("Ignoring an entry of {}", error.what());
      }
    }
  } catch (const SettingError& error) {
    logIgnored(error);
  }
  return grants;
}

bool runsProgram(const Peer& peer, const Path& program) {
  // Only a simulated peer, or a process that asks about itself, has a path but no file.
  if (!peer.executableFile) return peer.executable == program.native();
  try {
    if (identifyFile(program) == peer.executableFile) return true;
    // This is how the kernel names a program whose file is gone.
    if (peer.executable == program.native() + " (deleted)") {
      tableLogger.logError("{} has lost its entitlements, because the program's file was replaced. Restart it",
                           peer.description());
    }
    return false;
  } catch (const FileError& error) {
    tableLogger.logError("Cannot examine the entitled program {}", error.what());
    return false;
  }
}

/// The file is read at each question, so that a change counts at once, but it is parsed only when it has changed.
class EntitlementTable {
 public:
  Value lookUp(const Peer& peer, std::string_view name) {
    const std::lock_guard lock{mutex_};
    reload();
    for (const auto& [program, user, entitlements] : grants_) {
      const auto& value = entitlements[name];
      if (!value.isNull() && (!user || user == peer.userID) && runsProgram(peer, program)) return value;
    }
    return {};
  }

 private:
  /// What was read last stays valid while the file cannot be read, as when a busy process lacks descriptors.
  void reload() {
    const auto path = entitlementTablePath();
    try {
      auto text = Files::current().read(path);
      if (text && !isTrustedFile(path)) {
        tableLogger.logError("Ignoring {}: another user can write it", path.string());
        text.reset();
      }
      if (text == text_) return;
      text_ = std::move(text);
      grants_ = text_ ? grantsFrom(asText(*text_)) : std::vector<Grant>{};
    } catch (const FileError& error) {
      tableLogger.logError("Cannot read the entitlements in {}", error.what());
    }
  }

  std::mutex mutex_;
  std::optional<ByteString> text_;
  std::vector<Grant> grants_;
};

}  // namespace

Path entitlementTablePath() { return configurationDirectory() / "entitlements.json"; }

Value entitlement(const Peer& peer, std::string_view name) {
  return Process::current().the<EntitlementTable>().lookUp(peer, name);
}

bool isEntitled(const Peer& peer, std::string_view name) {
  const auto value = entitlement(peer, name);
  if (!value.isNull() && !value.as<bool>()) {
    tableLogger.logError("{}: {} of {}: expected true or false", entitlementTablePath().string(), name,
                         peer.executable);
  }
  return value.as<bool>() == true;
}

}  // namespace platform::msgport
