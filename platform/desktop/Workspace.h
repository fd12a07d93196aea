#pragma once

#include <string>
#include <string_view>

/// Starts the desktop's applications. The trusted file applications.json of the configuration directory gives the
/// command for each identifier, which no shell ever reads:
///
///     {"morvanesys.wifi.diagnostics": ["/usr/bin/x-terminal-emulator", "-e", "wlanctl", "link"]}
///
/// Both functions return at once, with false if the machine has no such application or it cannot be started.
namespace platform::workspace {

bool launchApplication(std::string_view identifier);
/// The URL becomes the command's last argument. It must begin with a letter, so that it cannot pass for an option.
bool openURL(const std::string& url, std::string_view applicationIdentifier);

}  // namespace platform::workspace
