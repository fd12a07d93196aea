#include "PeerFabric/NANAttribute/Attribute.h"

#include <boost/mp11/algorithm.hpp>

#include "PeerFabric/Bytes/TypeLengthValue.h"

namespace peerlink::NANAttribute {
namespace {

using Reader = Attribute (*)(const AttributeTLV& element);

/// The function is flattened because the compiler otherwise leaves a call for every field.
template <class Kind>
[[gnu::flatten]] Attribute readBody(const AttributeTLV& element) {
  return decodeValue<Kind>(element.data);
}

Attribute keepUnparsed(const AttributeTLV& element) {
  return Unparsed{AttributeType{element.type}, copyOf(element.data)};
}

Attribute readVendorSpecific(const AttributeTLV& element) {
  BinaryDecoder in{element.data};
  const auto oui = in.read<OUI>();
  if (oui == OUI::deviceVendor) return in.read<CustomDeviceInformation>();
  return VendorSpecific{oui, in.read<ByteString>()};
}

/// The reader of each attribute ID, or null for an unknown ID.
constexpr auto readers = [] {
  std::array<Reader, 256> table{};
  for (const auto& type : allCases<AttributeType>()) table[rawValue(type.value)] = keepUnparsed;

  using Kinds = boost::mp11::mp_remove<Attribute::Body, Unparsed>;
  [&]<class... Kind>(std::type_identity<std::variant<Kind...>>) {
    ((table[rawValue(Kind::attributeType)] = readBody<Kind>), ...);
  }(std::type_identity<Kinds>{});

  table[rawValue(AttributeType::vendorSpecific)] = readVendorSpecific;
  return table;
}();

/// Lets a list build an attribute in its own storage, which spares moving a large variant.
struct PendingAttribute {
  const AttributeTLV& element;
  operator Attribute() const { return readers[element.type](element); }
};

/// Counts on a copy of the cursor, so that a list is allocated only once, and a damaged list not at all.
std::size_t countKnown(BinaryDecoder in) {
  std::size_t count = 0;
  while (!in.atEnd()) count += readers[in.read<AttributeTLV>().type] != nullptr;
  return count;
}

}  // namespace

Attribute::Attribute(const Attribute&) = default;
Attribute::Attribute(Attribute&&) noexcept = default;
Attribute& Attribute::operator=(const Attribute&) = default;
Attribute& Attribute::operator=(Attribute&&) noexcept = default;
Attribute::~Attribute() = default;
bool Attribute::operator==(const Attribute& other) const { return body_ == other.body_; }

Attribute Attribute::read(BinaryDecoder& in) {
  const auto element = in.read<AttributeTLV>();
  const auto reader = readers[element.type];
  if (reader == nullptr) throwIncorrectType();
  return reader(element);
}

AttributeType Attribute::attributeType() const {
  return std::visit(Overloaded{[](const Unparsed& body) { return body.type; },
                               []<class Kind>(const Kind&) { return Kind::attributeType; }},
                    body_);
}

std::string Attribute::description() const { return textOf(body_); }

List readList(BinaryDecoder& in) {
  List attributes;
  attributes.reserve(countKnown(in));
  while (!in.atEnd()) {
    const auto element = in.read<AttributeTLV>();
    try {
      if (readers[element.type] != nullptr) attributes.emplace_back(PendingAttribute{element});
    } catch (const WiFiError& error) {
      if (!error.is(ParsingError::incorrectType)) throw;
    }
  }
  return attributes;
}

const Attribute* first(const List& attributes, AttributeType type) {
  const auto found = std::ranges::find(attributes, type, &Attribute::attributeType);
  return found == attributes.end() ? nullptr : &*found;
}

List filter(const List& attributes, AttributeType type) {
  List matching;
  std::ranges::copy_if(attributes, std::back_inserter(matching),
                       [type](const Attribute& attribute) { return attribute.attributeType() == type; });
  return matching;
}

}  // namespace peerlink::NANAttribute
