/*
 * Checks arguments, then hands the work to two shared paths. The builders end in `appendBuilt`,
 * which adds to the caller's byte string, so a client composes a frame by calling them in the
 * order of its parts: record header, GAS header, query lists. The parsers end in `parse`, which
 * fills the caller's dictionary. An action frame record passes through `readActionFrameRecord` to
 * the same `readResponse` that the two GAS parsers use directly.
 */
#include "WlanCtl/Morvane80211ANQP.h"
#include "WlanCtl/WlanCtlAPI/ANQP/ANQPElements.h"
#include "WlanCtl/WlanCtlAPI/ANQP/GASFrame.h"
#include "WlanCtl/WlanCtlAPI/Fields/Field.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/value/ValueRef.h"

// This file holds the builders and parsers for a client that sends and receives GAS frames itself.
namespace wlanctl {
namespace {

using platform::payloadOf;
using enum GASFrame::Action;

using ActionFrameHeader = drvbus::morvane80211_act_frm_hdr;

// `build` returns the new bytes or throws before anything is appended, so a refused call leaves
// the earlier contents of `data` as they were. The list builders throw for too many entries, which
// becomes `kM11ParamErr`.
template <class F>
std::int32_t appendBuilt(MorvaneValueRef data, F build) {
  auto* bytes = payloadOf<ByteString>(data);
  if (bytes == nullptr) return kM11ParamErr;
  return exported([&]() -> std::int32_t {
    try {
      platform::append(*bytes, build());
      return 0;
    } catch (const std::invalid_argument&) {
      return kM11ParamErr;
    }
  });
}

template <class Entry, class F>
std::int32_t appendQueryList(MorvaneValueRef numbers, MorvaneValueRef data, F elementOf) {
  const auto* array = payloadOf<Array>(numbers);
  if (array == nullptr || array->empty()) return kM11ParamErr;
  return appendBuilt(data, [&] {
    std::vector<Entry> entries;
    // An entry that is not a number, or does not fit `Entry`, becomes 0 and keeps its place: 258,
    // "no number", 263 gives 258, 0, 263. `queryOf` in DriverQuery.cpp, by contrast, skips what is
    // not a number.
    for (const auto& number : *array) entries.push_back(fieldNumber<Entry>(number).value_or(0));
    return elementOf(entries);
  });
}

/// `isSound(bytes, dictionary)` parses the bytes and returns false if they are malformed.
template <class F>
std::int32_t parse(const void* bytes, std::uint32_t length, MorvaneValueRef result, F isSound) {
  auto* dictionary = payloadOf<Dictionary>(result);
  // Null bytes are accepted only with length 0. Keys set before a failure stay in the dictionary,
  // so a caller can get some fields together with `kM11FormatErr`.
  if ((bytes == nullptr && length != 0) || dictionary == nullptr) return kM11ParamErr;
  return exported([&] {
    return isSound(ByteView{static_cast<const std::uint8_t*>(bytes), length}, *dictionary) ? 0 : kM11FormatErr;
  });
}

template <GASFrame::Action action>
bool readResponse(ByteView bytes, Dictionary& into) {
  const auto frame = GASFrame::read(bytes, action);
  if (!frame || !frame->isANQP()) return false;
  // The casts keep the bits but make the numbers signed: a dialog token of 200 arrives as -56.
  into.set("GAS_DIALOG_TOKEN", static_cast<std::int8_t>(frame->dialogToken));
  into.set("GAS_STATUS", static_cast<std::int16_t>(frame->status));
  into.set("GAS_COMEBACK_DELAY", static_cast<std::int16_t>(frame->comebackDelay));
  if (action == comebackResponse) {
    into.set("GAS_FRAGMENT_ID", static_cast<std::int8_t>(frame->fragmentID));
    into.set("GAS_MORE_FRAGMENTS", frame->hasMoreFragments);
  }
  // The length is checked last, so that a cut response still gives its header fields. Bytes beyond
  // the length are dropped.
  if (frame->length > frame->rest.size()) return false;
  into.set("GAS_RESPONSE_DATA", frame->rest.first(frame->length));
  return true;
}

bool readActionFrameRecord(ByteView record, Dictionary& into) {
  const auto header = platform::loadPrefix<ActionFrameHeader>(record);
  if (!header) return false;
  into.set("ACT_FRM_BSSID", paddedMACText(header->addr));

  const auto frame = record.subspan(sizeof *header);
  const auto opening = platform::loadPrefix<std::array<std::int8_t, 2>>(frame);
  if (!opening) return false;
  const auto [category, action] = *opening;
  into.set("ACT_FRM_CATEGORY", category);
  into.set("ACT_FRM_ACTION_TYPE", action);
  // Other categories, and public frames with other actions, are no error: they give only the three
  // keys set so far.
  if (category != publicActionCategory) return true;
  // The frame goes on from its category byte, the same form that the exported GAS parsers take.
  if (action == rawValue(initialResponse)) return readResponse<initialResponse>(frame, into);
  if (action == rawValue(comebackResponse)) return readResponse<comebackResponse>(frame, into);
  return true;
}

}  // namespace

extern "C" {

int32_t Deskware_Morvane80211ANQPAppendMorvaneActionFrameHeader(Morvane80211Ref handle, const char* bssid,
                                                                uint32_t firstValue, uint32_t secondValue,
                                                                uint32_t thirdValue, MorvaneValueRef data) {
  // `thirdValue` may be 0, but the channel and the dwell time may not. A BSSID that does not parse
  // gives `kM11GenericErr`, unlike the other bad arguments.
  if (handle == nullptr || bssid == nullptr || firstValue == 0 || secondValue == 0) return kM11ParamErr;
  const auto address = parseMAC(bssid);
  if (!address) return kM11GenericErr;
  const ActionFrameHeader header{
      .addr = *address, .chan{.version = 1, .channel = firstValue}, .dwell_ms = secondValue, .token = thirdValue};
  return appendBuilt(data, [&] { return platform::bytesOf(header); });
}

// `queryLength` goes into the header as given. Nothing here compares it with the lists appended
// afterwards.
int32_t Deskware_Morvane80211ANQPAppendGASInitialRequestHeader(uint8_t dialogToken, uint16_t queryLength,
                                                               MorvaneValueRef data) {
  const GASFrame request{.action = initialRequest, .dialogToken = dialogToken, .length = queryLength};
  return appendBuilt(data, [&] { return request.header(); });
}

int32_t Deskware_Morvane80211ANQPAppendIEEEQueryList(MorvaneValueRef infoIDs, MorvaneValueRef data) {
  return appendQueryList<std::uint16_t>(infoIDs, data, anqp::queryListElement);
}

int32_t Deskware_Morvane80211ANQPAppendHS20QueryList(MorvaneValueRef subtypes, MorvaneValueRef data) {
  return appendQueryList<std::uint8_t>(subtypes, data, anqp::hotspotQueryListElement);
}

int32_t Deskware_Morvane80211ANQPAppendGASComebackRequest(uint8_t dialogToken, MorvaneValueRef data) {
  return appendBuilt(data, [&] { return GASFrame{comebackRequest, dialogToken}.header(); });
}

int32_t Deskware_Morvane80211ANQPParseActionFrame(const void* record, uint32_t length, MorvaneValueRef result) {
  return parse(record, length, result, readActionFrameRecord);
}

int32_t Deskware_Morvane80211ANQPParseGASInitialResponse(const void* frame, uint32_t length, MorvaneValueRef result) {
  return parse(frame, length, result, readResponse<initialResponse>);
}

int32_t Deskware_Morvane80211ANQPParseGASComebackResponse(const void* frame, uint32_t length, MorvaneValueRef result) {
  return parse(frame, length, result, readResponse<comebackResponse>);
}

int32_t Deskware_Morvane80211ANQPParseANQPData(const void* elements, uint32_t length, MorvaneValueRef result) {
  return parse(elements, length, result,
               [](ByteView list, Dictionary& into) { return anqp::readElements(list, anqp::Detail::full, into); });
}

}  // extern "C"
}  // namespace wlanctl
