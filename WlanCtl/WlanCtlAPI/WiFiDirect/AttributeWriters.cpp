#include "WlanCtl/WlanCtlAPI/WiFiDirect/AttributeWriters.h"

#include "WlanCtl/WlanCtlAPI/Fields/Texts.h"

namespace wlanctl {
namespace {

using platform::append;

/// Writes the fields that a device and a group's client have in common.
ByteString descriptionOf(const auto& device) {
  auto bytes = joined(bigEndian(device.configMethods), bodyOf(device.primaryType), device.secondaryTypeCount);
  for (const auto& type : demanded(device.secondaryTypes, device.secondaryTypeCount)) append(bytes, bodyOf(type));
  const auto name = demanded(reinterpret_cast<const std::uint8_t*>(device.name), device.nameLength);
  return joined(bytes, attribute(WPSAttribute::deviceName, name));
}

}  // namespace

ByteView addressAt(const std::uint8_t* address) { return demanded(address, sizeof(MACAddress)); }

ByteString bodyOf(const P2PDeviceType& type) {
  return joined(bigEndian(type.category), type.oui, bigEndian(type.subcategory));
}

ByteString optionalAddress(P2PAttribute id, const std::uint8_t* address) {
  return address != nullptr ? attribute(id, addressAt(address)) : ByteString{};
}

ByteString optionalAttribute(const P2PNoticeOfAbsence* absence) {
  if (absence == nullptr) return {};
  const std::uint8_t window = absence->ctWindow | (absence->opportunisticPowerSave != 0 ? powerSaveBit : 0);
  auto body = joined(absence->index, window);
  for (const auto& descriptor : demanded(absence->descriptors, absence->descriptorCount)) {
    append(body, joined(descriptor.countOrType, littleEndian(descriptor.duration), littleEndian(descriptor.interval),
                        littleEndian(descriptor.startTime)));
  }
  return attribute(P2PAttribute::noticeOfAbsence, body);
}

ByteString optionalAttribute(const P2PGroupClientList* clients) {
  if (clients == nullptr) return {};
  ByteString body;
  for (const auto& client : demanded(clients->clients, clients->count)) {
    const auto descriptor =
        joined(client.deviceAddress, client.interfaceAddress, client.deviceCapability, descriptionOf(client));
    append(body, item(tlv::shortItems, 0, descriptor));
  }
  return attribute(P2PAttribute::groupInfo, body);
}

ByteString optionalAttribute(const P2POperatingChannel* channel) {
  if (channel == nullptr) return {};
  return attribute(P2PAttribute::operatingChannel, channel->country, channel->operatingClass, channel->channel);
}

ByteString optionalAttribute(const P2PChannelList* channels) {
  if (channels == nullptr) return {};
  auto body = joined(channels->country);
  for (const auto& entry : demanded(channels->entries, channels->entryCount)) {
    append(body, joined(entry.operatingClass, entry.channelCount, demanded(entry.channels, entry.channelCount)));
  }
  return attribute(P2PAttribute::channelList, body);
}

ByteString deviceInfoAttribute(const P2PDeviceInfo* device) {
  demand(device != nullptr);
  return attribute(P2PAttribute::deviceInfo, device->address, descriptionOf(*device));
}

platform::Array splitOverElements(const ElementKind& kind, ByteView content) {
  platform::Array elements;
  for (const auto piece : piecesOf(content, ElementKind::longestBody - kind.prefixSize)) {
    elements.emplace_back(element(kind, piece));
  }
  return elements;
}

}  // namespace wlanctl
