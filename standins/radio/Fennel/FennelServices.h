#pragma once

#include <vector>

#include "standins/radio/Base/Writer.h"

namespace standins::radio {

/// Holds the DNS-SD questions and records that the host has handed to the Fennel link, and writes the attributes in
/// which peers get them. The host writes owner names with DNS compression pointers; on the air, Fennel's own codes
/// replace those.
class FennelServices {
 public:
  /// Takes the element of a service request. Returns 0, `invalidArgument`, or `noSpace` if the records would no longer
  /// fit into one frame.
  std::int32_t change(ByteView element, bool removes);
  void clear();

  /// Tells whether anything is browsed for or advertised. The host's own name alone is no reason to be on the air.
  bool needLink() const { return !questions_.empty() || !records_.empty(); }
  std::size_t count() const { return questions_.size() + records_.size() + hostNames_.size(); }

  /// Writes the service parameter, then all service responses, then the host name.
  void writeAttributes(Writer& frame) const;

 private:
  struct Record {
    ByteString key;
    ByteString value;
    bool isPointer = false;
    ByteString attribute;  ///< Empty for a record that Fennel does not carry.
  };

  struct HostName {
    ByteString key;
    ByteString label;
  };

  std::int32_t changeRecord(ByteView key, ByteView value, bool removes);
  std::size_t attributeSize(bool withPointers) const;

  std::vector<ByteString> questions_;
  std::vector<Record> records_;
  std::vector<HostName> hostNames_;  ///< The host has one for each of its addresses. The latest is announced.
  std::uint16_t updateIndicator_ = 0;
};

}  // namespace standins::radio
