#include "WlanCtl/WlanCtlAPI/WiFiDirect/ServiceList.h"

#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"
#include "WlanCtl/WlanCtlAPI/Elements/Building.h"
#include "WlanCtl/WlanCtlAPI/Elements/Items.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

namespace wlanctl {
namespace {

using fields::i8;

constexpr Field responseHeader[] = {
    {0, i8, "P2P_SERVICE_TLV_PROTO_TYPE"},
    {1, i8, "P2P_SERVICE_TLV_TRANS_ID"},
    {2, i8, "P2P_SERVICE_TLV_STATUS_CODE"},
};
constexpr Fields requestHeader = Fields{responseHeader}.first(2);
constexpr Field makerHeader[] = {{0, i8, "MORVANE_SERVICE_TLV_DATA_TYPE"}, {1, i8, "MORVANE_SERVICE_TLV_KEY_TRANS_ID"}};

Dictionary readElements(ByteView blob) {
  Dictionary elements;
  for (const auto parse : {parseSSID, parseDSParameters, parseMakerP2P, parseWPS}) parse(blob, elements);
  return elements;
}

}  // namespace

constinit const ServiceList ServiceList::request{p2pElement, requestHeader, "P2P_SERVICE_TLV_DATA",
                                                 "P2P_GAS_SERVICE_TLV_LIST"};
constinit const ServiceList ServiceList::response{.vendor = p2pElement,
                                                  .header = responseHeader,
                                                  .dataKey = "P2P_SERVICE_TLV_DATA",
                                                  .listKey = "P2P_GAS_SERVICE_TLV_LIST",
                                                  .allowsEmptyData = false};
constinit const ServiceList ServiceList::makerRequest{.vendor = makerP2PElement,
                                                      .header = makerHeader,
                                                      .dataKey = "MORVANE_SERVICE_TLV_KEY_DATA",
                                                      .listKey = "MORVANE_GAS_SERVICE_TLV_LIST",
                                                      .typeWithElements = 3};

ByteString ServiceList::write(std::uint16_t updateIndicator, const Array& services) const {
  auto body = joined(vendor.prefix(), littleEndian(updateIndicator));
  for (const auto& service : services) platform::append(body, writeService(service));
  return item(tlv::anqpElements, anqp::vendorSpecific, body);
}

ByteString ServiceList::writeService(const Value& service) const {
  ByteString bytes(header.size());
  demand(writeFields(bytes, header, demanded(service.get<Dictionary>())));
  if (!service[dataKey].isNull()) {
    const auto& data = demanded(service[dataKey].get<ByteString>());
    demand(allowsEmptyData || !data.empty());
    platform::append(bytes, data);
  }
  return item(tlv::longItems, 0, bytes);
}

bool ServiceList::read(ByteView bytes, Dictionary& into) const {
  TLVReader elements{bytes, tlv::anqpElements};
  const auto element = elements.next();
  if (!element || element->type != anqp::vendorSpecific || !elements.isAtEnd()) return false;

  const RecordReader body{element->value};
  const auto updateIndicator = body.at<std::int16_t>(vendor.prefixSize);
  const auto listOffset = vendor.prefixSize + sizeof updateIndicator;
  if (body.size() < listOffset || !std::ranges::equal(body.bytes(0, vendor.prefixSize), vendor.prefix())) return false;

  auto services = readAllItems({body.bytes(listOffset), tlv::longItems},
                               [this](const TLV& service) { return readService(service.value); });
  if (services.isNull()) return false;
  into.set("GAS_SERVICE_UPDATE_INDICATOR", updateIndicator);
  into.set(listKey, std::move(services));
  return true;
}

Value ServiceList::readService(ByteView bytes) const {
  if (bytes.size() < header.size()) return {};
  auto service = readFields(bytes, header);
  if (const auto data = bytes.subspan(header.size()); !data.empty()) {
    service.set(dataKey, bytes.front() == typeWithElements ? Value{readElements(data)} : Value{data});
  }
  return service;
}

}  // namespace wlanctl
