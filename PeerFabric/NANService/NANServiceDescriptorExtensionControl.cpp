#include "PeerFabric/NANService/NANServiceDescriptorExtensionControl.h"

namespace peerlink {

using Control = NANServiceDescriptorExtensionControl;
using Flag = NANServiceDescriptorExtensionFlag;
using NANDatapath::ParametersMulticastType;
using NANDatapath::ParametersType;
using NANPublish::FurtherServiceDiscoveryFunction;

Control serviceDescriptorExtensionControl(FurtherServiceDiscoveryFunction function) {
  Control control{Flag::furtherServiceDiscoveryRequired};
  control.set(Flag::furtherServiceDiscoveryWithGAS, function == FurtherServiceDiscoveryFunction::gas);
  return control;
}

std::optional<FurtherServiceDiscoveryFunction> furtherServiceDiscoveryFunction(Control control) {
  if (!control.contains(Flag::furtherServiceDiscoveryRequired)) return std::nullopt;
  return control.contains(Flag::furtherServiceDiscoveryWithGAS) ? FurtherServiceDiscoveryFunction::gas
                                                                : FurtherServiceDiscoveryFunction::followUp;
}

std::optional<ParametersType> datapathParametersType(Control control) {
  if (!control.contains(Flag::datapathRequired)) return std::nullopt;
  return control.contains(Flag::multicastDatapath) ? ParametersType::nmsg : ParametersType::ndp;
}

std::optional<ParametersMulticastType> datapathMulticastType(Control control) {
  if (datapathParametersType(control) != ParametersType::nmsg) return std::nullopt;
  return control.contains(Flag::manyToManyMulticast) ? ParametersMulticastType::manyToMany
                                                     : ParametersMulticastType::oneToMany;
}

}  // namespace peerlink
