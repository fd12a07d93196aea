/*
 * Keeps a publish's information, update indicator and OWE keys in step. Changes after construction
 * end in one setter that moves the indicator, while the extension control is worked out afresh
 * from the current settings at each call.
 */
#include "PeerFabric/NANService/NANPublishConfiguration.h"

#include "platform/queue/Random.h"

namespace peerlink::NANPublish {

Configuration::Configuration(Settings settings, NANGenericServiceProtocol info)
    : Settings{std::move(settings)},
      serviceSpecificInfo_{std::move(info)},
      serviceUpdateIndicator_{platform::randomInFullRange<std::uint8_t>()},
      oweKeys_{OWEKeys::generate()} {
  // Written directly rather than through the setter, so the indicator keeps its random start.
  serviceSpecificInfo_.modifyCustomAttributes().publicKey = oweKeys_.publicKey();
}

NANServiceDescriptorExtensionControl Configuration::serviceDescriptorExtensionControl() const {
  using Flag = NANServiceDescriptorExtensionFlag;
  BitSet control{Flag::datapathRequired, Flag::serviceUpdateIndicatorPresent};
  if (furtherServiceDiscoveryFunction)
    control.insert(peerlink::serviceDescriptorExtensionControl(*furtherServiceDiscoveryFunction));
  control.set(Flag::securityRequired, !datapathConfiguration.securityConfiguration.empty());
  return control;
}

void Configuration::setServiceSpecificInfo(NANGenericServiceProtocol info) {
  serviceSpecificInfo_ = std::move(info);
  // Wraps from 255 to 0.
  ++serviceUpdateIndicator_;
}

void Configuration::setOWEKeys(const OWEKeys& keys) {
  // The information goes first: if changing it throws, the old keys still match the old public
  // key.
  modifyServiceSpecificInfo([&](auto& info) { info.modifyCustomAttributes().publicKey = keys.publicKey(); });
  oweKeys_ = keys;
}

}  // namespace peerlink::NANPublish
