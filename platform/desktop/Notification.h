#pragma once

#include <string>
#include <vector>

namespace platform {

/// A banner on the user's desktop. Its texts are plain and may be hostile: they are never taken for markup.
struct Notification {
  /// A button of the banner.
  struct Action {
    std::string identifier;
    std::string label;
  };

  std::string identifier;  ///< It is unique within a notification center.
  std::string category;
  std::string title;
  std::string body;
  std::string icon;  ///< "Alert" shows a warning sign, and any other name the sign of Wi-Fi.
  std::vector<Action> actions;
};

}  // namespace platform
