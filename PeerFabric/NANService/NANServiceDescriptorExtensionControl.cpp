/*
 * Translates between the bits of the extension control and the discovery and datapath types they
 * stand for. The bits form a hierarchy: a refining bit is read only after the bit it depends on
 * has been found, so stray refinements are ignored. The multicast reader builds on the datapath
 * reader to keep that rule.
 */
#include "PeerFabric/NANService/NANServiceDescriptorExtensionControl.h"

namespace peerlink {

using Control = NANServiceDescriptorExtensionControl;
using ExtensionFlag = NANServiceDescriptorExtensionFlag;
using NANDatapath::ParametersMulticastType;
using NANDatapath::ParametersType;
using NANPublish::FurtherServiceDiscoveryFunction;

Control serviceDescriptorExtensionControl(FurtherServiceDiscoveryFunction function) {
  Control control{ExtensionFlag::furtherServiceDiscoveryRequired};
  // The required bit stays set in both cases: follow-up gives 0x0001 and GAS gives 0x0003.
  control.set(ExtensionFlag::furtherServiceDiscoveryWithGAS, function == FurtherServiceDiscoveryFunction::gas);
  return control;
}

std::optional<FurtherServiceDiscoveryFunction> furtherServiceDiscoveryFunction(Control control) {
  if (!control.contains(ExtensionFlag::furtherServiceDiscoveryRequired)) return std::nullopt;
  return control.contains(ExtensionFlag::furtherServiceDiscoveryWithGAS) ? FurtherServiceDiscoveryFunction::gas
                                                                         : FurtherServiceDiscoveryFunction::followUp;
}

std::optional<ParametersType> datapathParametersType(Control control) {
  // In 0x0018 the multicast bits are set but 0x0004 is not, so there is no datapath to describe.
  if (!control.contains(ExtensionFlag::datapathRequired)) return std::nullopt;
  return control.contains(ExtensionFlag::multicastDatapath) ? ParametersType::nmsg : ParametersType::ndp;
}

std::optional<ParametersMulticastType> datapathMulticastType(Control control) {
  // An empty optional also differs from `nmsg`, so this one test covers both a missing datapath
  // and a unicast one.
  if (datapathParametersType(control) != ParametersType::nmsg) return std::nullopt;
  return control.contains(ExtensionFlag::manyToManyMulticast) ? ParametersMulticastType::manyToMany
                                                              : ParametersMulticastType::oneToMany;
}

}  // namespace peerlink
