#include "PeerFabric/NANService/NANCustomAttributes.h"

#include "PeerFabric/Bytes/TypeLengthValue.h"

namespace peerlink {
namespace {

using Flag = NANCustomAttributes::Flag;
using Requester = NANInternetSharingStatistics::Requester;

enum class Element : std::uint8_t {
  flags = 0,
  datapathSubscribeID = 1,
  publicKey = 2,
  publisherAuthenticationToken = 3,
  encryptedSignature = 4,
  encryptedExtraServiceSpecificInfo = 5,
  keepAliveUUID = 6,
  keepAliveDatapathIdentifiers = 7,
  internetSharingStatistics = 8,
};

/// A newer peer may name a policy that is unknown here. Only its statistics are then dropped, not the key beside them.
std::optional<Requester> readStatistics(BinaryDecoder& in) {
  try {
    return in.read<Requester>();
  } catch (const WiFiError& error) {
    if (!error.is(ParsingError::incorrectType)) throw;
    return std::nullopt;
  }
}

void readElement(NANCustomAttributes& record, const AttributeTLV& element) {
  BinaryDecoder value{element.data};
  switch (Element{element.type}) {
    case Element::flags:
      record.flags = value.read<BitSet<Flag>>();
      break;
    case Element::datapathSubscribeID:
      record.datapathSubscribeID = value.u8();
      break;
    case Element::publicKey:
      record.publicKey = readKey<P256PublicKey>(value);
      break;
    case Element::publisherAuthenticationToken:
      record.publisherAuthenticationToken = copyOf(element.data);
      break;
    case Element::encryptedSignature:
      record.encryptedSignature = copyOf(element.data);
      break;
    case Element::encryptedExtraServiceSpecificInfo:
      record.encryptedExtraServiceSpecificInfo = copyOf(element.data);
      break;
    case Element::keepAliveUUID:
      record.keepAliveUUID = load<platform::UUID>(element.data);
      break;
    case Element::keepAliveDatapathIdentifiers:
      record.keepAliveDatapathIdentifiers = value.readList<NANPeerServiceIdentifier>();
      break;
    case Element::internetSharingStatistics:
      record.internetSharingStatistics = readStatistics(value);
      break;
  }
}

std::string textsThatApply(std::initializer_list<std::pair<bool, std::string_view>> candidates) {
  std::vector<std::string_view> texts;
  for (const auto& [applies, text] : candidates) {
    if (applies) texts.push_back(text);
  }
  return fmt::format("[{}]", fmt::join(texts, ", "));
}

}  // namespace

NANCustomAttributes NANCustomAttributes::read(BinaryDecoder& in) {
  NANCustomAttributes record;
  while (!in.atEnd()) readElement(record, in.read<AttributeTLV>());
  return record;
}

std::optional<ByteString> NANCustomAttributes::encoded() const {
  BinaryEncoder out;
  const auto put = [&](Element type, const auto& value) {
    out.write(AttributeTLV::make(rawValue(type), encode(value)));
  };
  if (!flags.isEmpty()) put(Element::flags, flags);
  if (datapathSubscribeID) put(Element::datapathSubscribeID, datapathSubscribeID);
  if (publicKey) put(Element::publicKey, publicKey->raw());
  if (publisherAuthenticationToken) put(Element::publisherAuthenticationToken, publisherAuthenticationToken);
  if (encryptedSignature) put(Element::encryptedSignature, encryptedSignature);
  if (encryptedExtraServiceSpecificInfo)
    put(Element::encryptedExtraServiceSpecificInfo, encryptedExtraServiceSpecificInfo);
  if (keepAliveUUID) put(Element::keepAliveUUID, keepAliveUUID->bytes);
  if (keepAliveDatapathIdentifiers) put(Element::keepAliveDatapathIdentifiers, keepAliveDatapathIdentifiers);
  if (internetSharingStatistics) put(Element::internetSharingStatistics, internetSharingStatistics);

  auto bytes = out.take();
  if (bytes.empty()) return std::nullopt;
  return bytes;
}

std::string NANCustomAttributes::description() const {
  const auto flagTexts = textsThatApply({
      {flags.contains(Flag::watchdogResetTriggered), "Watchdog Reset Triggered"},
      {flags.contains(Flag::furtherServiceDiscoveryRequest), "Further Service Discovery Request"},
  });
  const auto securityTexts = textsThatApply({
      {publicKey.has_value(), "Public OWE Key"},
      {publisherAuthenticationToken.has_value(), "Authentication Token"},
      {encryptedSignature.has_value(), "Encrypted Signature"},
      {encryptedExtraServiceSpecificInfo.has_value(), "Encrypted SSI"},
  });

  std::vector<std::string> entries;
  const auto show = [&](std::string_view label, const auto& value) {
    entries.push_back(fmt::format("{}: {}", label, value));
  };
  if (!flags.isEmpty()) show("flags", flagTexts);
  if (datapathSubscribeID) show("datapathSubscribeID", datapathSubscribeID);
  show("security", securityTexts);
  if (keepAliveUUID) show("keepAliveUUID", keepAliveUUID);
  if (keepAliveDatapathIdentifiers) show("keepAliveDatapathIdentifiers", keepAliveDatapathIdentifiers);
  if (internetSharingStatistics) show("internetSharingStatistics", internetSharingStatistics);
  return fmt::format("CustomAttributes({})", fmt::join(entries, ", "));
}

}  // namespace peerlink
