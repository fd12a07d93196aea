#include "WlanCtl/WlanCtlAPI/Elements/ElementLayout.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"

namespace wlanctl {
namespace {

constexpr std::size_t wordSize = 2;
constexpr std::size_t suiteSize = 4;
constexpr std::size_t pmkidSize = 16;
constexpr std::size_t mostSuites = 8;

constexpr std::int16_t knownVersion = 1;
constexpr std::int32_t tkip = 2;
constexpr std::int32_t ccmp = 4;
constexpr std::int32_t ieee8021X = 1;
/// Stands for every suite of another OUI. No standard suite has this type.
constexpr std::int32_t vendorSuite = 255;

/// The unread rest of a WPA or Robust Security Network (RSN) element. Both may end after any field, and missing fields
/// have defaults.
struct Remainder {
  ByteView bytes;
  ByteView oui;  ///< The OUI of this element's standard suites.

  bool has(std::size_t count) const { return bytes.size() >= count; }
  ByteView take(std::size_t count) { return std::exchange(bytes, bytes.subspan(count)).first(count); }
  std::uint16_t word() { return RecordReader{take(wordSize)}.at<std::uint16_t>(0); }

  /// Reads a suite selector and gives its type. An all-zero selector is padding and gives 0.
  std::int32_t suite() {
    const auto selector = take(suiteSize);
    if (RecordReader{selector}.at<std::uint32_t>(0) == 0) return 0;
    return std::ranges::equal(selector.first(oui.size()), oui) ? selector.back() : vendorSuite;
  }
};

struct Suites {
  std::int32_t groupCipher;
  Array pairwiseCiphers{groupCipher};
  Array keyManagement{ieee8021X};
  int listsRead = 0;

  /// Reads the pairwise cipher list and the authentication and key management (AKM) list, as far as their counts are
  /// present.
  std::int32_t readLists(Remainder& rest, std::int32_t statusWhenCut) {
    for (auto* list : {&pairwiseCiphers, &keyManagement}) {
      if (!rest.has(wordSize)) break;
      const std::size_t count = rest.word();
      if (count > mostSuites) return kM11ParamErr;
      if (!rest.has(count * suiteSize)) return statusWhenCut;
      list->clear();
      while (list->size() < count) list->emplace_back(rest.suite());
      ++listsRead;
    }
    return 0;
  }
};

std::int32_t readWPA(ByteView body, Dictionary& into) {
  Remainder rest{body.subspan(suiteSize), wpaOUI};
  if (!rest.has(wordSize)) return kM11ParamErr;
  const auto version = static_cast<std::int16_t>(rest.word());
  into.set("IE_KEY_WPA_VERSION", version);
  if (version != knownVersion) return 0;

  Suites suites{tkip};
  if (rest.has(suiteSize)) {
    suites.groupCipher = rest.suite();
    if (const auto status = suites.readLists(rest, kM11ParamErr)) return status;
  }
  into.set("IE_KEY_WPA_MCIPHER", suites.groupCipher);
  into.set("IE_KEY_WPA_UCIPHERS", std::move(suites.pairwiseCiphers));
  into.set("IE_KEY_WPA_AUTHSELS", std::move(suites.keyManagement));
  return 0;
}

void readRSNTail(Remainder rest, Dictionary& into) {
  if (!rest.has(wordSize)) return;
  if (const auto capabilities = rest.word(); capabilities != 0) {
    Dictionary entries{{"RSN_CAPABILITIES", static_cast<std::int16_t>(capabilities)},
                       {"NO_PAIRWISE", platform::isBitSetInBytes(platform::bytesOf(capabilities), 1)}};
    readRSNCapabilities<std::int16_t>(static_cast<std::uint8_t>(capabilities), entries);
    into.set("IE_KEY_RSN_CAPS", std::move(entries));
  }

  if (!rest.has(wordSize)) return;
  const auto pmkidBytes = rest.word() * pmkidSize;
  if (!rest.has(pmkidBytes + suiteSize)) return;
  rest.take(pmkidBytes);
  if (const auto managementCipher = rest.suite(); managementCipher != 0)
    into.set("IE_KEY_RSN_BCIPHER", managementCipher);
}

std::int32_t readRSN(ByteView body, Dictionary& into) {
  Remainder rest{body, ieee80211OUI};
  if (!rest.has(wordSize)) return kM11ParamErr;
  const auto version = static_cast<std::int16_t>(rest.word());
  into.set("IE_KEY_RSN_VERSION", version);
  if (version != knownVersion) return 0;

  Suites suites{ccmp};
  if (rest.has(1)) {
    if (!rest.has(suiteSize)) return kM11ParamErr;
    suites.groupCipher = rest.suite();
    if (const auto status = suites.readLists(rest, kM11FormatErr)) return status;
    const bool endsInsideCount = suites.listsRead < 2 && rest.has(1);
    if (endsInsideCount) return kM11FormatErr;
  }
  into.set("IE_KEY_RSN_MCIPHER", suites.groupCipher);
  into.set("IE_KEY_RSN_UCIPHERS", std::move(suites.pairwiseCiphers));
  into.set("IE_KEY_RSN_AUTHSELS", std::move(suites.keyManagement));
  readRSNTail(rest, into);
  return 0;
}

}  // namespace

std::int32_t parseWPA(ByteView blob, Dictionary& result) {
  constexpr ElementLayout layout{.kind = ElementKind::vendor(wpaOUI, 1, 5),
                                 .key = "WPA_IE",
                                 .readMore = readWPA,
                                 .statusWhenAbsent = kM11NotSupportedErr};
  return layout.parse(blob, result);
}

std::int32_t parseRSN(ByteView blob, Dictionary& result) {
  constexpr ElementLayout layout{
      .kind{.id = 48}, .key = "RSN_IE", .readMore = readRSN, .statusWhenAbsent = kM11NotSupportedErr};
  return layout.parse(blob, result);
}

}  // namespace wlanctl
