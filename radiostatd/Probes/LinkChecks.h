#pragma once

/// What the system says about the Wi-Fi link at this moment. Any thread may call.
namespace radiostatd {

bool isWiFiAssociatedToNetwork();
/// Whether the default route of IPv4 or IPv6 leads over Wi-Fi.
bool isWiFiInterfacePrimary();
bool isWiFiNetworkCaptive();

}  // namespace radiostatd
