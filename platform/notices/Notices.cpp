#include "platform/notices/Notices.h"

#include "platform/base/Enumeration.h"
#include "platform/crypto/Digest.h"
#include "platform/errors/ErrorNumber.h"
#include "platform/system/Directories.h"

namespace platform {
namespace {

constexpr std::string_view statusTexts[] = {
    "Success",         "Invalid Name",   "Invalid Token",   "Invalid Port",     "Invalid File", "Invalid Signal",
    "Invalid Request", "Not Authorized", "Option Disabled", "Server Not Found", "Null Input",
};

/// A notice is an empty file that posters touch and observers watch. A notice's name may come from a client, so the
/// file is named after a digest of it.
template <class Use>
NoticeStatus withNoticeFile(std::string_view name, Use use) {
  if (name.empty()) return NoticeStatus::invalidName;
  try {
    use(runtimeDirectory() / "notices" / hexString(crypto::sha256(asBytes(name))));
    return NoticeStatus::success;
  } catch (const FileError& error) {
    return error.number == errors::accessDenied ? NoticeStatus::notAuthorized : NoticeStatus::serverNotFound;
  } catch (const std::runtime_error&) {
    return NoticeStatus::serverNotFound;  // The process lacks the descriptors to watch its first file.
  }
}

}  // namespace

std::string_view notificationStatusDescription(NoticeStatus status) {
  return rawValue(status) < std::size(statusTexts) ? statusTexts[rawValue(status)] : "Unknown";
}

NoticeStatus postNotice(std::string_view name) {
  return withNoticeFile(name, [](const Path& file) { Files::current().append(file, {}); });
}

NoticeObserver::NoticeObserver(std::string_view name, const SerialQueue& queue, Task handler) {
  status_ =
      withNoticeFile(name, [&](const Path& file) { watch_ = Files::current().watch(file, queue, std::move(handler)); });
}

}  // namespace platform
