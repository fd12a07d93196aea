/*
 * Encodes DNS-SD records into key and value bytes and decodes them again. Writing visits the
 * record variant: one visitor appends the owner name and hands back the version for the key, and
 * the `dataOf` overloads produce the value. Reading joins the fixed prefixes, the key and the
 * value into one message, because compressed names refer to earlier positions in it. The key is
 * parsed first, and its type and number of owner labels then decide which record or question is
 * built. Malformed names are reported by throwing.
 */
#include "PeerFabric/DNSRecords/DNSRecords.h"

#include <boost/container/small_vector.hpp>

#include "PeerFabric/Bytes/Hex.h"
#include "PeerFabric/DNSRecords/Names.h"

namespace peerlink::DNSRecords {
namespace {

constexpr std::string_view reverseDomain[] = {"ip6", "arpa"};

// Writing

void appendServiceType(BinaryEncoder& out, const Identifier& identifier) {
  appendLabel(out, identifier.serviceName.text);
  // Only TCP has its own suffix; any other protocol is written under the UDP one.
  const bool isTCP = identifier.protocolType == Layer3Protocol::tcp;
  appendPointer(out, isTCP ? PointerTarget::tcpLocal : PointerTarget::udpLocal);
}

void appendHost(BinaryEncoder& out, std::string_view hostname) {
  appendLabel(out, hostname);
  appendPointer(out, PointerTarget::local);
}

// Writes one label per hex digit, last digit first: an address that starts with fe80 and ends in
// 01 begins "1", "0" and ends "0", "8", "e", "f" before "ip6" and "arpa". The empty label
// terminates the name, which the other names here do with a pointer.
void appendReverseName(BinaryEncoder& out, const IPv6Address& address) {
  const auto digits = fmt::format("{:02x}", fmt::join(address.address, ""));
  for (auto digit = digits.rbegin(); digit != digits.rend(); ++digit) appendLabel(out, {&*digit, 1});
  for (const auto label : reverseDomain) appendLabel(out, label);
  appendLabel(out, "");
}

/// Appends the owner name of a record and gives its version.
struct OwnerWriter {
  BinaryEncoder& out;

  std::uint8_t operator()(const Identifier& identifier) const {
    appendServiceType(out, identifier);
    return identifier.version;
  }
  // A pointer record is owned by its service type, so the instance name goes into the value
  // instead of the key.
  std::uint8_t operator()(const PTR& record) const { return (*this)(record.identifier); }
  std::uint8_t operator()(const BrowseHost& host) const {
    appendHost(out, host.hostname);
    return host.version;
  }
  // Goes through the matching question, so that the record and its question get the same key.
  std::uint8_t operator()(const AAAA& record) const { return (*this)(record.host()); }
  std::uint8_t operator()(const ARPA& record) const {
    appendReverseName(out, record.ipv6Address);
    return record.version;
  }
  // Takes the types without an overload of their own: TXT, SRV and `Browse`, whose owner is the
  // instance label followed by the service type.
  std::uint8_t operator()(const auto& recordOfInstance) const {
    appendLabel(out, recordOfInstance.name.instanceName.text);
    return (*this)(recordOfInstance.name.identifier);
  }
};

ByteString dataOf(const PTR& record) {
  BinaryEncoder out;
  appendLabel(out, record.instanceName.text);
  // The rest of the target is the record's own owner name, so a pointer to it replaces the service
  // type.
  appendPointer(out, PointerTarget::ownerName);
  return out.take();
}

/// Unlike in DNS, the weight comes first here and only the port is big-endian.
ByteString dataOf(const SRV& record) {
  BinaryEncoder out;
  out.write(record.weight, record.priority);
  out.writeBigEndian(record.portNumber);
  appendHost(out, record.hostname);
  return out.take();
}

ByteString dataOf(const ARPA& record) {
  BinaryEncoder out;
  appendHost(out, record.hostname);
  return out.take();
}

ByteString dataOf(const TXT& record) { return record.userInfo; }
ByteString dataOf(const AAAA& record) { return record.address.data(); }

// Reading

using Labels = std::span<const std::string>;

// Labels are counted without the terminating empty one: "name.local" has 2 and
// "_vidcast._tcp.local" has 3.
constexpr std::size_t labelsOfHost = 2;
constexpr std::size_t labelsOfServiceType = 3;

struct Key {
  std::vector<std::string> owner;
  RecordType type;
  std::uint8_t version;

  static Key read(ByteView message) {
    // Starts right after the prefix but passes the whole message, so that pointers into the prefix
    // resolve; `name.end` is an offset in that message too.
    auto name = readName(message, keyPrefix.size());
    BinaryDecoder in{message.subspan(name.end)};
    // Braces evaluate their elements from left to right, which guarantees that the type is read
    // before the version.
    return {std::move(name.labels), knownCase<RecordType>(in.readBigEndian<std::uint16_t>()), in.u8()};
  }
};

Identifier serviceTypeNamed(Labels labels, std::uint8_t version) {
  if (labels.size() != labelsOfServiceType || labels.back() != localDomain) throwIncorrectType();
  const auto protocol = parseLayer3Protocol(labels[1]);
  if (!protocol) throwIncorrectType();
  return {labels.front(), *protocol, version};
}

PTR instanceNamed(Labels labels, std::uint8_t version) {
  if (labels.empty()) throwIncorrectType();
  // The first label is the instance and the remaining ones must be exactly a service type, so
  // "Living Room._vidcast._tcp.local" needs all 4 labels.
  return {labels.front(), serviceTypeNamed(labels.subspan(1), version)};
}

std::string hostNamed(Labels labels) {
  // Checks only for a last label of "local"; callers that insist on two labels compare the count
  // beforehand.
  if (labels.empty() || labels.back() != localDomain) throwIncorrectType();
  return labels.front();
}

IPv6Address addressIn(const std::optional<ByteView>& bytes) {
  // Missing bytes and bytes that form no address end in the same error, so callers can pass on a
  // failed parse unchecked.
  const auto address = bytes ? IPv6Address::fromData(*bytes) : std::nullopt;
  if (!address) throwIncorrectType();
  return *address;
}

IPv6Address addressNamed(Labels labels) {
  constexpr auto domainSize = std::size(reverseDomain);
  // The size test must come first, since `last` and the iterator offset below need at least that
  // many labels.
  if (labels.size() < domainSize || !std::ranges::equal(labels.last(domainSize), reverseDomain)) throwIncorrectType();
  // Walks the labels backwards from just before "ip6", which restores the digit order that
  // `appendReverseName` reversed.
  return addressIn(parseHexDigits(fmt::to_string(fmt::join(labels.rbegin() + domainSize, labels.rend(), ""))));
}

DNSRecord decodeQuestion(const Key& key) {
  switch (key.type) {
    case RecordType::PTR:
      return serviceTypeNamed(key.owner, key.version);
    case RecordType::A:
    case RecordType::AAAA:
    case RecordType::HTTPS:
      if (key.owner.size() != labelsOfHost) throwIncorrectType();
      return BrowseHost{key.type, hostNamed(key.owner), key.version};
    default:
      // Other types are taken as questions about an instance, and a name that is not one is
      // rejected by `instanceNamed`.
      return Browse{key.type, instanceNamed(key.owner, key.version)};
  }
}

/// Reads a record's data, which is the end of `message`; the names in it may point at all that lies before them.
class DataReader {
 public:
  DataReader(const Key& key, ByteView message, std::size_t size)
      : key_{key}, message_{message}, in_{message.last(size)} {}

  DNSRecord read() {
    switch (key_.type) {
      case RecordType::PTR:
        // Both kinds of pointer share one type, so the owner's length tells them apart: 3 labels
        // are a service type, whereas a full reverse name has 32 digits plus 2 labels.
        return key_.owner.size() == labelsOfServiceType ? DNSRecord{readPTR()} : readARPA();
      case RecordType::TXT:
        return TXT{instanceNamed(key_.owner, key_.version), copyOf(in_.readRemainingData())};
      case RecordType::SRV:
        return readSRV();
      case RecordType::AAAA:
        if (key_.owner.size() != labelsOfHost) throwLengthOutOfBounds();
        return AAAA{hostNamed(key_.owner), addressIn(in_.readRest()), key_.version};
      default:
        throwIncorrectType();
    }
  }

 private:
  // Turns the reader's position into an offset in the whole message: with 100 bytes in all and 14
  // unread, the name starts at 86. The reader itself does not advance.
  std::vector<std::string> nextName() const { return readName(message_, message_.size() - in_.remaining()).labels; }

  PTR readPTR() const {
    const auto target = nextName();
    if (target.empty()) throwLengthOutOfBounds();
    // Only the target's first label is used; the service type comes from the owner name.
    return {target.front(), serviceTypeNamed(key_.owner, key_.version)};
  }

  ARPA readARPA() const {
    const auto address = addressNamed(key_.owner);
    return {hostNamed(nextName()), address, key_.version};
  }

  SRV readSRV() {
    SRV record{instanceNamed(key_.owner, key_.version)};
    // These three reads must keep the order in which `dataOf` writes them and must precede
    // `nextName`, which looks for the host name at the position they leave, 6 bytes into the data.
    record.weight = in_.u16();
    record.priority = in_.u16();
    record.portNumber = in_.readBigEndian<std::uint16_t>();
    record.hostname = hostNamed(nextName());
    return record;
  }

  // Held by reference, and the message as a view, so both must outlive the reader.
  const Key& key_;
  ByteView message_;
  BinaryDecoder in_;
};

}  // namespace

std::string Identifier::description() const {
  return fmt::format("{}._{}.{}", serviceName, rawText(protocolType), localDomain);
}

std::string PTR::description() const { return fmt::format("{}.{}", instanceName, identifier); }

RecordType recordType(const DNSRecord& record) {
  return std::visit(
      Overloaded{[](const Identifier&) { return RecordType::PTR; }, [](const PTR&) { return RecordType::PTR; },
                 [](const ARPA&) { return RecordType::PTR; }, [](const TXT&) { return RecordType::TXT; },
                 [](const SRV&) { return RecordType::SRV; }, [](const AAAA&) { return RecordType::AAAA; },
                 [](const auto& question) { return question.type; }},
      record);
}

ByteString keyData(const DNSRecord& record) {
  BinaryEncoder out;
  // The visit also appends the owner name, so it has to run before the type and version are
  // written.
  const auto version = std::visit(OwnerWriter{out}, record);
  out.writeBigEndian(rawValue(recordType(record)));
  out.write(version);
  return out.take();
}

std::optional<ByteString> valueData(const DNSRecord& record) {
  return std::visit(
      [](const auto& held) -> std::optional<ByteString> {
        // Whether a `dataOf` overload exists decides between record and question: `Identifier`,
        // `Browse` and `BrowseHost` have none and therefore give no value.
        if constexpr (requires { dataOf(held); }) return dataOf(held);
        return std::nullopt;
      },
      record);
}

DNSRecord decode(ByteView key, std::optional<ByteView> value) {
  boost::container::small_vector<std::uint8_t, 1024> message;
  // Reserves for both parts at once, so a message beyond the inline 1024 bytes needs just one
  // allocation.
  message.reserve(keyPrefix.size() + key.size() + (value ? valuePrefix.size() + value->size() : 0));
  const auto extendBy = [&message](ByteView first, ByteView second) {
    for (const auto part : {first, second}) message.insert(message.end(), part.begin(), part.end());
    return ByteView{message.data(), message.size()};
  };

  // The key is read before the value is appended, so that a truncated key cannot run on into the value.
  const auto parsedKey = Key::read(extendBy(keyPrefix, key));
  if (!value) return decodeQuestion(parsedKey);
  // The size passed excludes the value prefix, so reading starts at the value proper. An empty
  // value also comes this way: with a TXT key it gives a TXT record with empty data.
  return DataReader{parsedKey, extendBy(valuePrefix, *value), value->size()}.read();
}

}  // namespace peerlink::DNSRecords
