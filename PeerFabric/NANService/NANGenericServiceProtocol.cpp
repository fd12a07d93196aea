#include "PeerFabric/NANService/NANGenericServiceProtocol.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"
#include "platform/text/Unicode.h"

namespace peerlink {
namespace {

using VendorSpecific = NANGenericServiceProtocol::VendorSpecific;
using VendorAttribute = std::variant<NANCustomAttributes, VendorSpecific>;

enum class AttributeID : std::uint8_t {
  port = 0,
  transportProtocol = 1,
  serviceName = 2,
  instanceName = 3,
  textInfo = 4,
  uuid = 5,
  blob = 6,
  vendorSpecific = 0xDD,
};

constexpr std::uint8_t tcpNumber = 6;
constexpr std::uint8_t udpNumber = 17;
constexpr std::size_t uuidLength = 16;

std::optional<Layer3Protocol> transportProtocolOf(ByteView value) {
  const auto number = platform::loadPrefix<std::uint8_t>(value);
  if (number == tcpNumber) return Layer3Protocol::tcp;
  if (number == udpNumber) return Layer3Protocol::udp;
  return std::nullopt;
}

std::optional<VendorAttribute> vendorAttributeOf(ByteView value, bool withCustomAttributes) {
  try {
    BinaryDecoder in{value};
    const auto oui = in.read<OUI>();
    if (oui != OUI::deviceVendor) return VendorSpecific{oui, copyOf(in.readRemainingData())};
    return withCustomAttributes ? in.read<NANCustomAttributes>() : NANCustomAttributes{};
  } catch (const WiFiError&) {
    return std::nullopt;
  }
}

/// A malformed attribute leaves an earlier one of its kind in place.
template <class T>
void takeIfWellFormed(std::optional<T>& member, std::optional<T> value) {
  if (value) member = std::move(value);
}

void takeAttribute(NANGenericServiceProtocol& info, const AttributeTLV& attribute, bool withCustomAttributes) {
  const auto value = attribute.data;
  switch (AttributeID{attribute.type}) {
    case AttributeID::port:
      takeIfWellFormed(info.port, platform::loadPrefix<std::uint16_t>(value));
      break;
    case AttributeID::transportProtocol:
      takeIfWellFormed(info.transportProtocol, transportProtocolOf(value));
      break;
    case AttributeID::serviceName:
      takeIfWellFormed(info.serviceName, NANServiceName::validate(asText(value)));
      break;
    case AttributeID::instanceName:
      if (platform::isValidUTF8(asText(value))) info.instanceName = asText(value);
      break;
    case AttributeID::textInfo:
      info.textInfo = copyOf(value);
      break;
    case AttributeID::uuid:
      if (value.size() == uuidLength) info.uuid = copyOf(value);
      break;
    case AttributeID::blob:
      info.blob = copyOf(value);
      break;
    case AttributeID::vendorSpecific:
      takeIfWellFormed(info.vendorAttribute, vendorAttributeOf(value, withCustomAttributes));
      break;
  }
}

void put(BinaryEncoder& out, AttributeID id, ByteView value) { out.write(AttributeTLV::make(rawValue(id), value)); }

void putStandardAttributes(BinaryEncoder& out, const NANGenericServiceProtocol& info) {
  if (info.port) put(out, AttributeID::port, platform::bytesOf(*info.port));
  if (info.transportProtocol) {
    const auto number = info.transportProtocol == Layer3Protocol::tcp ? tcpNumber : udpNumber;
    put(out, AttributeID::transportProtocol, platform::bytesOf(number));
  }
  if (info.serviceName) put(out, AttributeID::serviceName, asBytes(info.serviceName->string()));
  if (info.instanceName) put(out, AttributeID::instanceName, asBytes(*info.instanceName));
  if (info.textInfo) put(out, AttributeID::textInfo, *info.textInfo);
  if (info.uuid) put(out, AttributeID::uuid, *info.uuid);
  if (info.blob) put(out, AttributeID::blob, *info.blob);
}

/// Gives the data that is to follow our own OUI, or none when there is nothing to send.
std::optional<ByteString> proprietaryData(const VendorAttribute& attribute) {
  if (const auto* custom = std::get_if<NANCustomAttributes>(&attribute)) return custom->encoded();
  const auto& [oui, data] = std::get<VendorSpecific>(attribute);
  return oui == OUI::deviceVendor ? std::optional{data} : std::nullopt;
}

}  // namespace

NANGenericServiceProtocol NANGenericServiceProtocol::read(BinaryDecoder& in, bool withCustomAttributes) {
  NANGenericServiceProtocol info;
  while (!in.atEnd()) takeAttribute(info, in.read<AttributeTLV>(), withCustomAttributes);
  return info;
}

std::optional<NANGenericServiceProtocol> NANGenericServiceProtocol::fromTLVData(ByteView bytes,
                                                                                bool withCustomAttributes) {
  try {
    BinaryDecoder in{bytes};
    return read(in, withCustomAttributes);
  } catch (const WiFiError&) {
    return std::nullopt;
  }
}

void NANGenericServiceProtocol::appendAttributes(BinaryEncoder& out, AttributeFilter filter) const {
  const BitSet selected{filter};
  if (selected.contains(AttributeFilter::standard)) putStandardAttributes(out, *this);
  if (!selected.contains(AttributeFilter::proprietary) || !vendorAttribute) return;
  if (const auto data = proprietaryData(*vendorAttribute))
    put(out, AttributeID::vendorSpecific, encode(OUI::deviceVendor, *data));
}

std::optional<ByteString> NANGenericServiceProtocol::encodedAttributes(AttributeFilter filter) const {
  BinaryEncoder out;
  appendAttributes(out, filter);
  auto bytes = out.take();
  if (bytes.empty()) return std::nullopt;
  return bytes;
}

const NANCustomAttributes& NANGenericServiceProtocol::customAttributes() const {
  static const CustomAttributes none;
  const auto* held = vendorAttribute ? std::get_if<CustomAttributes>(&*vendorAttribute) : nullptr;
  return held != nullptr ? *held : none;
}

NANCustomAttributes& NANGenericServiceProtocol::modifyCustomAttributes() {
  if (!vendorAttribute || !std::holds_alternative<CustomAttributes>(*vendorAttribute))
    vendorAttribute = CustomAttributes{};
  return std::get<CustomAttributes>(*vendorAttribute);
}

std::vector<NANPeerServiceIdentifier> NANGenericServiceProtocol::keepAliveDatapathIdentifiers() const {
  return customAttributes().keepAliveDatapathIdentifiers.value_or(std::vector<NANPeerServiceIdentifier>{});
}

void NANGenericServiceProtocol::setKeepAliveDatapathIdentifiers(std::vector<NANPeerServiceIdentifier> identifiers) {
  modifyCustomAttributes().keepAliveDatapathIdentifiers =
      identifiers.empty() ? std::nullopt : std::optional{std::move(identifiers)};
}

std::string NANGenericServiceProtocol::description() const {
  std::vector<std::string> texts;
  const auto show = [&](const auto&... members) { ((members ? texts.push_back(textOf(*members)) : void()), ...); };
  show(port, transportProtocol, serviceName, instanceName, textInfo, uuid, blob, vendorAttribute);
  return fmt::to_string(fmt::join(texts, ", "));
}

}  // namespace peerlink
