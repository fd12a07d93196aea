/*
 * Decodes Wi-Fi Protected Setup attributes, joined from the blob's elements, into a beacon or
 * probe response dictionary. parseWPS checks the leading version and picks a reader by the type of
 * the attribute after it. The reader passes the expected attributes, in order, to a Sequence,
 * which consumes them and remembers the first failure. Readers therefore run straight through
 * without checks, and store returns the status at the end and keeps the entries only if it is 0.
 */
#include "WlanCtl/WlanCtlAPI/Elements/ElementLayout.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "WlanCtl/WlanCtlAPI/Elements/WPSAttribute.h"

namespace wlanctl {
namespace {

using namespace fields;
using Type = WPSAttribute;

struct Attribute {
  Type type;
  const char* key;
  Kind kind;  ///< The attribute is at least as long as a value of this kind, or at most as long if that is a text.
  // If set, the raw bytes are stored under this key in addition to the text or number.
  const char* dataKey = nullptr;

  constexpr bool isText() const { return kind.form == Kind::Form::text; }
};

// The fields fill 2 + 4 + 2 = 8 bytes, the size given to nested() for the device type.
constexpr Field deviceTypeFields[] = {
    {0, bigEndian16, "WPS_DEV_TYPE_CAT"}, {2, data(4), "WPS_DEV_TYPE_OUI"}, {6, bigEndian16, "WPS_DEV_TYPE_SUB_CAT"}};

constexpr Attribute responseType{Type::responseType, "IE_KEY_WPS_RESP_TYPE", i8};
constexpr Attribute uuidE{Type::uuidE, "IE_KEY_WPS_UUID_E", data(16)};
constexpr Attribute uuidR{Type::uuidR, "IE_KEY_WPS_UUID_R", data(16)};
constexpr Attribute setupState{Type::setupState, "IE_KEY_WPS_SC_STATE", i8};
constexpr Attribute manufacturer{Type::manufacturer, "IE_KEY_WPS_MANUFACTURER", text(longestWPSManufacturer)};
constexpr Attribute modelName{Type::modelName, "IE_KEY_WPS_MODEL_NAME", text(longestWPSName)};
constexpr Attribute modelNumber{Type::modelNumber, "IE_KEY_WPS_MODEL_NUM", text(longestWPSName)};
constexpr Attribute serialNumber{Type::serialNumber, "IE_KEY_WPS_SERIAL_NUM", text(longestWPSName)};
constexpr Attribute deviceType{Type::primaryDeviceType, "IE_KEY_WPS_PRIMARY_DEV_TYPE", nested(8, deviceTypeFields)};
constexpr Attribute deviceName{Type::deviceName, "IE_KEY_WPS_DEV_NAME", text(longestWPSName)};
// Matches the same attribute as deviceName but also keeps the bytes. Only the probe response in
// readFromSetupState uses it.
constexpr Attribute deviceNameAndData{deviceName.type, deviceName.key, deviceName.kind, "IE_KEY_WPS_DEV_NAME_DATA"};
constexpr Attribute configMethods{Type::configMethods, "IE_KEY_WPS_CFG_METHODS", bigEndian16};
constexpr Attribute selectedRegistrar{Type::selectedRegistrar, "IE_KEY_WPS_SEL_REG", boolean};
constexpr Attribute apSetupLocked{Type::apSetupLocked, "IE_KEY_WPS_AP_SETUP_LOCKED", boolean};
constexpr Attribute registrarMethods{Type::selectedRegistrarConfigMethods, "IE_KEY_WPS_REG_CFG_METHODS", bigEndian16};
constexpr Attribute passwordID{Type::devicePasswordID, "IE_KEY_WPS_DEV_PW_ID", bigEndian16};
constexpr Attribute enrolleeNonce{Type::enrolleeNonce, "IE_KEY_WPS_ENRL_NONCE", data(16)};
constexpr Attribute rfBands{Type::rfBands, "IE_KEY_WPS_RF_BANDS", i8};

/// Reads attributes in the order that the caller expects, and keeps the first failure.
class Sequence {
 public:
  // Takes a copy of the reader, so the caller's position doesn't move. The attributes still point
  // into the caller's bytes, which must outlive this object.
  explicit Sequence(TLVReader attributes) : attributes_{attributes} {}

  /// Returns false and reads nothing if another attribute comes next.
  bool take(const Attribute& expected) {
    // Peeking leaves a mismatched attribute in place for the next call. Once a failure is
    // recorded, nothing more is taken.
    const auto next = attributes_.peek();
    if (status_ != 0 || !next || !matches(*next, expected)) return false;
    attributes_.next();
    if (expected.dataKey != nullptr) entries_.set(expected.dataKey, next->value);
    if (expected.isText()) {
      // A text that can't be stored sets the status, yet take returns true because the attribute
      // was consumed. The failure surfaces in store.
      status_ = storeText(next->value, expected.key, entries_);
    } else {
      entries_.set(expected.key, readValue(next->value, 0, expected.kind));
    }
    return true;
  }

  // Optional attributes are tried once each, in the listed order. If {a, b} is allowed and b comes
  // before a, b is taken and a stays unread, which blocks whatever is expected later.
  void allow(std::initializer_list<Attribute> optional) {
    for (const auto& attribute : optional) take(attribute);
  }

  void require(std::initializer_list<Attribute> required) {
    for (const auto& attribute : required) {
      // An attribute with an unfitting length doesn't match, so it counts as missing. The status
      // check keeps an earlier error from being overwritten.
      if (!take(attribute) && status_ == 0) status_ = kM11ParamErr;
    }
  }

  // Call this last and once, because it moves the entries out. Attributes left unread are not an
  // error.
  std::int32_t store(const char* key, Dictionary& result) {
    if (status_ == 0) result.set(key, std::move(entries_));
    return status_;
  }

 private:
  static bool matches(const TLV& item, const Attribute& expected) {
    auto type = static_cast<Type>(item.type);
    if (type == Type::misnumberedRegistrarConfigMethods) type = Type::selectedRegistrarConfigMethods;
    const auto length = item.value.size();
    // A manufacturer of 65 bytes is too long for its limit of 64, and a one-byte config methods
    // value is too short for 16 bits. Extra bytes after a number are accepted.
    return type == expected.type && (expected.isText() ? length <= expected.kind.size : length >= expected.kind.size);
  }

  TLVReader attributes_;
  Dictionary entries_;
  std::int32_t status_ = 0;
};

constexpr auto beaconKey = "WPS_BEACON_IE";
constexpr auto probeResponseKey = "WPS_PROB_RESP_IE";

/// Reads attributes in the order that early devices use, which occurs only in probe responses.
std::int32_t readFromResponseType(Sequence in, Dictionary& result) {
  in.require({responseType});
  // Either UUID will do. The registrar's is tried first, and only if it is absent does a missing
  // enrollee UUID become an error.
  if (!in.take(uuidR)) in.require({uuidE});
  in.require({setupState, manufacturer, modelName, modelNumber, serialNumber, deviceType, deviceName, configMethods,
              selectedRegistrar});
  in.allow({apSetupLocked, registrarMethods, passwordID, enrolleeNonce});
  return in.store(probeResponseKey, result);
}

std::int32_t readFromSetupState(Sequence in, Dictionary& result) {
  in.require({setupState});
  in.allow({apSetupLocked, selectedRegistrar, passwordID, registrarMethods});
  // A response type here marks a probe response; without it the attributes are taken for a beacon.
  // If the setup state was missing, this is false as well, and the beacon path returns that error.
  if (in.take(responseType)) {
    in.require(
        {uuidE, manufacturer, modelName, modelNumber, serialNumber, deviceType, deviceNameAndData, configMethods});
    in.allow({rfBands});
    return in.store(probeResponseKey, result);
  }
  // A nonce ends the beacon's list; the UUID and bands are tried only without one.
  if (!in.take(enrolleeNonce)) in.allow({uuidE, rfBands});
  return in.store(beaconKey, result);
}

}  // namespace

std::int32_t parseWPS(ByteView blob, Dictionary& result) {
  // Needs a name of its own, since the reader and every attribute taken from it refer to these
  // bytes.
  const auto joined = wpsElement.joinedContents(blob);
  TLVReader attributes{joined, tlv::wpsAttributes};
  const auto version = attributes.next();
  // Contents that don't start with version 0x10 are ignored, not reported as an error.
  if (!version || version->type != rawValue(Type::version) || version->value.empty() || version->value[0] != wpsVersion)
    return 0;
  // With 4 bytes or fewer left, there is no room for an attribute that has a value.
  if (attributes.rest().size() <= tlv::wpsAttributes.headerSize()) return 0;

  // nextType doesn't advance, so the Sequence starts at this same attribute and reads it again.
  // Any other first type gives no entry and no error.
  if (attributes.nextType() == rawValue(Type::responseType)) return readFromResponseType(Sequence{attributes}, result);
  if (attributes.nextType() == rawValue(Type::setupState)) return readFromSetupState(Sequence{attributes}, result);
  return 0;
}

}  // namespace wlanctl
