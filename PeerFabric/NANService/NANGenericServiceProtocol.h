#pragma once

#include "PeerFabric/Addresses/Layer3Protocol.h"
#include "PeerFabric/Bytes/OUI.h"
#include "PeerFabric/NAN/NANServiceName.h"
#include "PeerFabric/NANService/NANCustomAttributes.h"

namespace peerlink {

/// The service-specific information in discovery frames, follow-ups, action frames and datapath requests. On the air
/// it is a list of attributes with at most one of each kind, so here each kind is an optional member:
///
///     NANGenericServiceProtocol info{.port = 8080, .instanceName = "Living Room"};
struct NANGenericServiceProtocol {
  using CustomAttributes = NANCustomAttributes;
  using CustomAttributeFlag = NANCustomAttributes::Flag;

  struct VendorSpecific {
    OUI oui;
    ByteString data;

    bool operator==(const VendorSpecific&) const = default;
    std::string description() const { return fmt::format("{} {}", oui, data); }
  };

  /// Selects the attributes that are written. Data under another vendor's OUI is never written.
  enum class AttributeFilter : std::uint8_t { standard = 1, proprietary = 2, all = standard | proprietary };

  std::optional<std::uint16_t> port{};
  std::optional<Layer3Protocol> transportProtocol{};
  std::optional<NANServiceName> serviceName{};  ///< In the information of a datapath, the host name.
  std::optional<std::string> instanceName{};
  std::optional<ByteString> textInfo{};  ///< The data of a DNS text record.
  std::optional<ByteString> uuid{};
  std::optional<ByteString> blob{};
  std::optional<std::variant<CustomAttributes, VendorSpecific>> vendorAttribute{};

  /// Reads to the end. An unknown or malformed attribute is skipped, and of two of a kind the last counts. Only a
  /// truncated list fails. Reading the custom attributes takes longer than all the rest, because their key is checked.
  static NANGenericServiceProtocol read(BinaryDecoder& in, bool withCustomAttributes = true);
  /// Reads as `read` does, but gives none instead of throwing.
  static std::optional<NANGenericServiceProtocol> fromTLVData(ByteView bytes, bool withCustomAttributes = true);

  /// Writes the attributes in ascending order of their IDs, and leaves out a value that is too long.
  void appendAttributes(BinaryEncoder& out, AttributeFilter filter) const;
  /// Encodes as `appendAttributes` does, and gives none when there is nothing to send.
  std::optional<ByteString> encodedAttributes(AttributeFilter filter) const;

  bool isEmpty() const { return *this == NANGenericServiceProtocol{}; }

  /// Gives an empty record when there are no custom attributes.
  const CustomAttributes& customAttributes() const;
  /// Gives the record for changing in place. A missing record is created, and replaces another vendor's data.
  CustomAttributes& modifyCustomAttributes();

  bool hasCustomFlag(CustomAttributeFlag flag) const { return customAttributes().flags.contains(flag); }
  void setCustomFlag(CustomAttributeFlag flag, bool isOn) { modifyCustomAttributes().flags.set(flag, isOn); }

  /// These two treat a missing list and an empty list alike, and neither is sent.
  std::vector<NANPeerServiceIdentifier> keepAliveDatapathIdentifiers() const;
  void setKeepAliveDatapathIdentifiers(std::vector<NANPeerServiceIdentifier> identifiers);

  std::string description() const;
  bool operator==(const NANGenericServiceProtocol&) const = default;
};

}  // namespace peerlink
