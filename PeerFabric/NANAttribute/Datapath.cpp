/*
 * Decodes the NDP and NDPE attributes. Both reads start with the shared head, whose control bits
 * say which optional fields follow. They differ in the service info: the NDP form has it directly
 * behind the head if its bit is set, the NDPE form in a list of TLVs.
 */
#include "PeerFabric/NANAttribute/Datapath.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"

namespace peerlink::NANAttribute {
namespace {

using Control = Datapath::Control;

/// Reads the fields that the NDP and NDPE attributes share, which are all but the service info.
Datapath readHead(BinaryDecoder& in) {
  // The control bits must be in hand before the optional fields, since an absent field takes no
  // bytes.
  auto head = in.readMembers<Datapath>();
  if (head.control.contains(Control::publishIDPresent)) head.publishID = in.u8();
  if (head.control.contains(Control::responderInterfaceAddressPresent)) {
    head.responderDatapathInterfaceAddress = in.read<WiFiAddress>();
  }
  return head;
}

}  // namespace

Datapath Datapath::read(BinaryDecoder& in) {
  auto body = readHead(in);
  body.serviceInfo = in.readIf<NANServiceInfo>(body.control.contains(Control::serviceInfoPresent));
  return body;
}

DatapathExtension DatapathExtension::read(BinaryDecoder& in) {
  DatapathExtension body{readHead(in)};
  // The TLVs run to the end of the attribute, without a count. A record of another type matches no
  // case and is skipped whole.
  while (!in.atEnd()) {
    const auto record = in.read<AttributeTLV>();
    switch (ServiceInfoType{record.type}) {
      case ServiceInfoType::ipv6LinkLocal:
        body.interfaceIdentifier = platform::loadPrefix<InterfaceIdentifier>(record.data);
        break;
      case ServiceInfoType::serviceInfo:
        body.serviceInfo = decodeValue<NANServiceInfo>(record.data);
        break;
    }
  }
  return body;
}

}  // namespace peerlink::NANAttribute
