#include "WlanCtl/Morvane80211WiFiDirect.h"
#include "WlanCtl/WlanCtlAPI/ANQP/GASFrame.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/HandOver.h"
#include "WlanCtl/WlanCtlAPI/WiFiDirect/ServiceList.h"

// This file builds and parses the GAS frames in which service lists travel.
namespace wlanctl {
namespace {

using enum GASFrame::Action;

constexpr std::size_t longestFrame = 1800;
/// An initial response with this delay and no content says that fragments will follow.
constexpr std::uint16_t comeBackAtOnce = 1;

constexpr const char* tokenKey = "GAS_DIALOG_TOKEN";
constexpr const char* statusKey = "P2P_GAS_IEEE_STATUS_CODE";
constexpr const char* fragmentNumberKey = "P2P_GAS_FRAG_NUMBER";
constexpr const char* moreComingKey = "P2P_GAS_MORE_COMING";
constexpr const char* fragmentDataKey = "P2P_QUERY_RESP_DATA";

ByteString writeList(const ServiceList& form, std::uint16_t updateIndicator, MorvaneValueRef services) {
  return form.write(updateIndicator, demanded(platform::payloadOf<Array>(services)));
}

std::size_t roomIn(GASFrame::Action action) { return longestFrame - GASFrame{action}.header().size(); }

ByteString comeBackResponse(std::uint8_t token, std::uint16_t status) {
  return GASFrame{.action = initialResponse, .dialogToken = token, .status = status, .comebackDelay = comeBackAtOnce}
      .header();
}

Array fragmentedResponse(std::uint8_t token, std::uint16_t status, ByteView list) {
  Array frames{comeBackResponse(token, 0)};
  const auto pieces = piecesOf(list, roomIn(comebackResponse));
  for (GASFrame fragment{comebackResponse, token, status}; const auto& piece : pieces) {
    fragment.hasMoreFragments = &piece != &pieces.back();
    frames.emplace_back(fragment.carrying(piece));
    ++fragment.fragmentID;
  }
  return frames;
}

/// Service discovery accepts only the Advertisement Protocol element that it sends itself, and no bytes after the
/// content.
bool isExact(const GASFrame& frame) {
  return frame.advertisement == GASFrame{frame.action}.advertisement && frame.length == frame.rest.size();
}

Dictionary tokenOf(const GASFrame& frame) { return {{tokenKey, static_cast<std::int8_t>(frame.dialogToken)}}; }

Dictionary tokenAndStatusOf(const GASFrame& frame) {
  auto result = tokenOf(frame);
  result.set(statusKey, static_cast<std::int16_t>(frame.status));
  return result;
}

Value withList(Dictionary result, const ServiceList& form, ByteView list) {
  return form.read(list, result) ? Value{std::move(result)} : Value{};
}

Value readRequest(ByteView bytes, const ServiceList& form) {
  const auto frame = GASFrame::read(bytes, initialRequest);
  return frame && isExact(*frame) ? withList(tokenOf(*frame), form, frame->rest) : Value{};
}

Value readInitialResponse(ByteView bytes) {
  const auto frame = GASFrame::read(bytes, initialResponse);
  if (!frame || !isExact(*frame)) return {};
  if (frame->rest.empty() && frame->comebackDelay == comeBackAtOnce) return tokenAndStatusOf(*frame);
  return withList(tokenAndStatusOf(*frame), ServiceList::response, frame->rest);
}

Value readFragment(ByteView bytes, std::uint8_t* hasMoreFragments) {
  const auto frame = GASFrame::read(bytes, comebackResponse);
  if (frame && hasMoreFragments != nullptr) *hasMoreFragments = frame->hasMoreFragments;
  if (!frame || !isExact(*frame)) return {};
  auto fragment = tokenAndStatusOf(*frame);
  fragment.set(fragmentNumberKey, static_cast<std::int8_t>(frame->fragmentID));
  fragment.set(moreComingKey, frame->hasMoreFragments);
  if (!frame->rest.empty()) fragment.set(fragmentDataKey, frame->rest);
  return fragment;
}

Value reassembled(const Array& fragments) {
  if (fragments.empty()) return tokenAndStatusOf({});
  const auto& token = fragments.front()[tokenKey];
  const auto& status = fragments.front()[statusKey];
  if (!token.isNumber() || !status.isNumber()) return {};

  ByteString list;
  for (std::size_t number = 0; const auto& fragment : fragments) {
    const bool belongs = fragment[tokenKey] == token && fragment[statusKey] == status;
    const bool isInOrder = fragment[fragmentNumberKey] == Value{number++} &&
                           fragment[moreComingKey] == Value{&fragment != &fragments.back()};
    if (!belongs || !isInOrder) return {};
    if (const auto* piece = fragment[fragmentDataKey].get<ByteString>()) platform::append(list, *piece);
  }
  const Dictionary result{{tokenKey, token}, {statusKey, status}};
  return list.empty() ? result : withList(result, ServiceList::response, list);
}

}  // namespace

extern "C" {

int P2PAllocInitialReqFrm(uint8_t token, uint16_t updateIndicator, MorvaneValueRef services, MorvaneValueRef* frame) {
  return handOver(frame, [&] {
    return GASFrame{initialRequest, token}.carrying(writeList(ServiceList::request, updateIndicator, services));
  });
}

int MorvaneAllocInitialReqFrm(uint8_t token, uint16_t updateIndicator, MorvaneValueRef services,
                              MorvaneValueRef* frame) {
  return handOver(frame, [&] {
    return GASFrame{initialRequest, token}.carrying(writeList(ServiceList::makerRequest, updateIndicator, services));
  });
}

int P2PAllocInitialRespFrm(uint8_t token, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                           MorvaneValueRef* frame) {
  return handOver(frame, [&] {
    if (services == nullptr) return comeBackResponse(token, status);
    const auto list = writeList(ServiceList::response, updateIndicator, services);
    demand(list.size() <= roomIn(initialResponse));
    return GASFrame{initialResponse, token, status}.carrying(list);
  });
}

int P2PAllocComebackResp(uint8_t token, uint16_t status, MorvaneValueRef* frame) {
  return handOver(frame, [&] { return GASFrame{comebackResponse, token, status}.header(); });
}

int P2PAllocComebackRespList(uint8_t token, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                             MorvaneValueRef* frames) {
  return handOver(frames, [&] {
    return fragmentedResponse(token, status, writeList(ServiceList::response, updateIndicator, services));
  });
}

int P2PAllocServiceDiscoveryResp(uint8_t token, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                                 MorvaneValueRef* frames) {
  return handOver(frames, [&] {
    const auto list = writeList(ServiceList::response, updateIndicator, services);
    if (list.size() > roomIn(initialResponse)) return fragmentedResponse(token, status, list);
    return Array{GASFrame{initialResponse, token, status}.carrying(list)};
  });
}

void P2PInitComebackReq(uint8_t* buffer, uint8_t token) {
  fillBuffer(buffer, [&] { return GASFrame{comebackRequest, token}.header(); });
}

int P2PParseGASInitialRequestFrame(const void* frame, size_t length, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result, [](ByteView bytes) { return readRequest(bytes, ServiceList::request); });
}

int MorvaneParseGASInitialRequestFrame(const void* frame, size_t length, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result,
                        [](ByteView bytes) { return readRequest(bytes, ServiceList::makerRequest); });
}

int P2PParseGASInitialResponseFrame(const void* frame, size_t length, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result, readInitialResponse);
}

int P2PParseComebackRequest(const void* frame, size_t length, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result, [](ByteView bytes) {
    const auto request = GASFrame::read(bytes, comebackRequest);
    return request ? tokenOf(*request) : Value{};
  });
}

int P2PParseComebackResponse(const void* frame, size_t length, uint8_t* hasMoreFragments, MorvaneValueRef* result) {
  return handOverParsed(frame, length, result, [&](ByteView bytes) { return readFragment(bytes, hasMoreFragments); });
}

int P2PParseComebackResponseFragmentList(MorvaneValueRef fragments, MorvaneValueRef* result) {
  return handOver(result, [&] { return reassembled(demanded(platform::payloadOf<Array>(fragments))); });
}

}  // extern "C"
}  // namespace wlanctl
