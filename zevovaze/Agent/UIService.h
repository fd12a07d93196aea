#pragma once

#include "platform/msgport/Listener.h"
#include "zevovaze/Base/Base.h"

namespace zevovaze {

struct Subjects;
struct UIClient;

/// Lets UI clients in, and clears up after those that go. Anybody may connect: the checks sit on the requests.
class UIService {
 public:
  /// Throws `std::system_error` if another agent of this user is running.
  explicit UIService(Subjects& subjects);

  void resume();
  /// Closes the service and all its connections.
  void invalidate();

 private:
  bool accept(const std::shared_ptr<msgport::Connection>& connection);
  void remove(const UIClient& client);

  Subjects& subjects_;
  std::optional<msgport::Listener> listener_;
};

}  // namespace zevovaze
