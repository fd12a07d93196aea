/*
 * Answers yes-or-no questions about the Wi-Fi link, asking a fresh SgbInterface on each call and
 * keeping nothing between calls.
 */
#include "radiostatd/Probes/LinkChecks.h"

#include "frameworks/sigbase/SgbInterface.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

bool isWiFiAssociatedToNetwork() {
  const bool isAssociated = sigbase::SgbInterface{}.networkName().has_value();
  logger.log("isWiFiAssociatedToNetwork result: {}", isAssociated ? "Associated" : "Not Associated");
  return isAssociated;
}

bool isWiFiInterfacePrimary() {
  const sigbase::SgbInterface interface;
  const auto service = interface.networkServiceID();
  // Testing service first matters: without it, a missing Wi-Fi service could compare equal to a
  // missing global one.
  return service &&
         (service == interface.globalIPv4NetworkServiceID() || service == interface.globalIPv6NetworkServiceID());
}

bool isWiFiNetworkCaptive() {
  const auto profile = sigbase::SgbInterface{}.currentKnownNetworkProfile();
  return profile && profile->isCaptive;
}

}  // namespace radiostatd
