#include <gtest/gtest.h>

#include "WlanCtl/Morvane80211API.h"
#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "platform/value/ValueRef.h"
#include "testing/ElementBytes.h"

namespace wlanctl {
namespace {

using platform::Array, platform::borrowedRef, platform::Value;
using D = platform::Dictionary;

/// The object that `call` hands out as its last argument; null when it fails.
template <class F, class... Argument>
Value made(F* call, Argument... arguments) {
  MorvaneValueRef output = nullptr;
  const int succeeded = call(arguments..., &output);
  EXPECT_EQ(succeeded, output != nullptr);
  return platform::adoptRef(output);
}

/// The same for a raw element; empty when it fails.
template <class F, class... Argument>
ByteString madeElement(F* call, Argument... arguments) {
  std::uint8_t* output = nullptr;
  if (call(arguments..., &output) == 0) return {};
  ByteString bytes(output, output + 2 + output[1]);
  std::free(output);
  return bytes;
}

template <class F, class... Argument>
Value parsed(F* parser, const Value& data, Argument... arguments) {
  const auto bytes = data.as<ByteString>().value();
  return made(parser, bytes.data(), bytes.size(), arguments...);
}

ByteString p2p(const ByteString& attributes) { return element(221, "506f9a09"_hex + attributes); }
ByteString wps(const ByteString& attributes) { return element(221, "0050f204 104a000110"_hex + attributes); }

constexpr std::uint8_t address[] = {2, 0, 0, 0, 0, 0x0A};
const D addressEntries{{"P2P_ADDR_STR", "2:0:0:0:0:a"}, {"P2P_ADDR_BYTES", "02000000000a"_hex}};
constexpr P2PDeviceType phone{10, {0x00, 0x50, 0xF2, 4}, 5};
const D phoneEntries{{"P2P_DEV_TYPE_CAT_ID", 10}, {"P2P_DEV_TYPE_OUI", "0050f204"_hex}, {"P2P_DEV_TYPE_SUB_CAT_ID", 5}};
constexpr P2PDeviceInfo device{{2, 0, 0, 0, 0, 0x0A}, 0x0188, phone, 1, &phone, 2, "hi"};
const auto deviceInfo = "0d 1f00 02000000000a 0188 000a0050f2040005 01 000a0050f2040005 1011 0002 6869"_hex;
constexpr std::uint8_t socialChannels[] = {1, 6};
constexpr P2PChannelEntry channelEntry{81, 2, socialChannels};
constexpr P2PChannelList channels{{'U', 'S', 4}, 1, &channelEntry};
constexpr P2PChannelList noChannels{{'U', 'S', 4}};
const auto channelList = "0b 0700 555304 51 02 0106"_hex;

TEST(P2PElements, OfBeaconsProbesAndAssociations) {
  const auto capabilityAndID = "02 0200 2501 03 0600 02000000000a"_hex;
  EXPECT_EQ(madeElement(P2PIEAllocBeaconIE, 0x25, 1, address, nullptr), p2p(capabilityAndID));
  const std::vector<P2PAbsenceDescriptor> descriptors(18, {255, 1, 2, 3});
  const auto beaconWith = [&](std::uint8_t window, std::size_t count) {
    const P2PNoticeOfAbsence absence{7, window, 1, count, descriptors.data()};
    return madeElement(P2PIEAllocBeaconIE, 0x25, 1, address, &absence);
  };
  EXPECT_EQ(beaconWith(10, 1), p2p(capabilityAndID + "0c 0f00 07 8a ff 01000000 02000000 03000000"_hex));
  EXPECT_EQ(beaconWith(10, 17).size(), 246);
  EXPECT_EQ(beaconWith(10, 18), ByteString{});
  EXPECT_EQ(beaconWith(128, 0), ByteString{});
  EXPECT_EQ(madeElement(P2PIEAllocBeaconIE, 0x25, 1, nullptr, nullptr), ByteString{});

  const std::uint8_t listenClass = 81, channel = 6;
  EXPECT_EQ(made(P2PIEAllocProbeRequestIE, 0x25, 1, address, &listenClass, &channel),
            p2p(capabilityAndID + "06 0200 5106"_hex));
  EXPECT_EQ(made(P2PIEAllocProbeRequestIE, 0x25, 1, nullptr, &listenClass, nullptr), p2p("02 0200 2501"_hex));

  EXPECT_EQ(madeElement(P2PIEAllocAssocReqIE, 0x25, 1, 0, 0, &device),
            p2p("02 0200 2501 08 0400 00000000"_hex + deviceInfo));
  ByteString buffer(17);
  EXPECT_EQ(P2PIEInitAssocRespIE(buffer.data(), 1, 100, 200), 1);
  EXPECT_EQ(buffer, "dd0f506f9a09 00010001 0804006400c800"_hex);
}

TEST(P2PElements, ALongProbeResponseIsSplitAndReadsBackInAScan) {
  constexpr P2PGroupClient client{{2, 0, 0, 0, 0, 10}, {2, 0, 0, 0, 0, 10}, 0x25, 0x0188, phone, 0, nullptr, 1, "c"};
  const std::vector clients(9, client);
  const P2PGroupClientList list{clients.size(), clients.data()};
  const auto elements = made(P2PIEAllocProbeRespIE, 0x25, 1, 0, 500, nullptr, &device, &list).as<Array>().value();
  ASSERT_EQ(elements.size(), 2);
  const auto first = elements[0].as<ByteString>().value();
  EXPECT_EQ(first.size(), 257);

  D network;
  parseIEs(first + elements[1].as<ByteString>().value(), network, false);
  const D clientEntries{{"P2P_CLI_DESC_DEV_ADDR", addressEntries},
                        {"P2P_CLI_DESC_IF_ADDR", addressEntries},
                        {"P2P_CLI_DESC_CAPS", 0x25},
                        {"P2P_CLI_DESC_CFG_METHODS", 0x0188},
                        {"P2P_CLI_DESC_PRIMARY_DEV_TYPE", phoneEntries},
                        {"P2P_CLI_DESC_NAME", "c"}};
  EXPECT_EQ(network["P2P_IE"],
            (D{{"P2P_CAP", D{{"P2P_DEV_CAP", 0x25}, {"P2P_GRP_CAP", 1}}},
               {"P2P_EXT_LISTEN_TIME", D{{"P2P_LISTEN_TIME_PERIOD", 0}, {"P2P_LISTEN_TIME_INTERVAL", 500}}},
               {"P2P_DEV_INFO", D{{"P2P_DEV_INFO_ADDR", addressEntries},
                                  {"P2P_DEV_INFO_CFG_METHODS", 0x0188},
                                  {"P2P_DEV_INFO_PRIMARY_DEV_TYPE", phoneEntries},
                                  {"P2P_DEV_INFO_SEC_DEV_TYPE_ARRAY", Array{phoneEntries}},
                                  {"P2P_DEV_INFO_NAME", "hi"}}},
               {"P2P_GROUP_INFO", D{{"P2P_GROUP_INFO_DESC_ARRAY", Array(9, clientEntries)}}}}));
}

TEST(WPSElements, HaveTheirAttributesInOrder) {
  const std::uint8_t one = 1, bands = 3, uuid[16] = {0xAB};
  const std::uint16_t passwordID = 4, methods = 0x0188;
  const auto uuidE = "1047 0010 ab"_hex + ByteString(15);
  const auto primaryType = "1054 0008 000a0050f2040005"_hex;

  EXPECT_EQ(madeElement(P2PAllocWPSBeaconIE, 2, &one, &one, &passwordID, &methods, uuid, &bands),
            wps("1044000102 1057000101 1041000101 101200020004 105300020188"_hex + uuidE + "103c000103"_hex));
  EXPECT_EQ(madeElement(P2PAllocWPSBeaconIE, 2, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr),
            wps("1044000102"_hex));
  EXPECT_EQ(madeElement(P2PAllocWPSProbeReqIE, 1, methods, uuid, &phone, 3, 5, 6, 4, "hi"),
            wps("103a000101 100800020188"_hex + uuidE + primaryType +
                "103c000103 100200020005 100900020006 101200020004 101100026869"_hex));
  EXPECT_EQ(madeElement(P2PAllocWPSAssocReqIE, 1), "dd0e 0050f204 104a000110 103a000101"_hex);
  EXPECT_EQ(madeElement(P2PAllocWPSAssocRespIE, 3), wps("103b000103"_hex));

  const auto probeResponse = [&](const std::string& manufacturer, const std::string& name) {
    return made(P2PAllocWPSProbeResponseIE, 2, nullptr, nullptr, nullptr, nullptr, 3, uuid, manufacturer.c_str(),
                name.c_str(), name.c_str(), name.c_str(), &phone, name.c_str(), methods, nullptr);
  };
  EXPECT_EQ(probeResponse("m", "n"),
            Array{wps("1044000102 103b000103"_hex + uuidE + "102100016d 102300016e 102400016e 104200016e"_hex +
                      primaryType + "101100016e 100800020188"_hex)});
  EXPECT_EQ(probeResponse(std::string(64, 'm'), std::string(32, 'n')).as<Array>().value().size(), 2);
  EXPECT_EQ(probeResponse(std::string(65, 'm'), "n"), Value{});
  EXPECT_EQ(probeResponse("m", std::string(33, 'n')), Value{});
}

TEST(MakerElement, IsBuiltAndRead) {
  const ByteString block(32, 0xBB);
  const auto bytes = madeElement(P2PAllocMorvaneIE, 1, 2, 3, 0x0102, block.data(), 4, 5, 6, address);
  EXPECT_EQ(bytes, "dd3e 024d5605 000103 010203 010122"_hex + block + "0102 020103 040506 030106 02000000000a"_hex);

  Value result = D{};
  EXPECT_EQ(Morvane80211ParseMorvaneP2PIE(bytes.data(), bytes.size(), borrowedRef(result)), 0);
  EXPECT_EQ(result["MORVANE_P2P_IE"],
            (D{{"P2P_CAPS", D{{"P2P_CAPS_BYTE_1", 1}, {"P2P_CAPS_BYTE_2", 2}, {"P2P_CAPS_BYTE_3", 3}}},
               {"P2P_SERVICE_DISC", D{{"P2P_SERVICE_DISC_SSTH", block}, {"P2P_SERVICE_DISC_UPDATE_INDICATOR", 258}}},
               {"P2P_BT_CAPS", D{{"P2P_BT_CAPS_BYTE_1", 4}, {"P2P_BT_CAPS_BYTE_2", 5}, {"P2P_BT_CAPS_BYTE_3", 6}}},
               {"P2P_DEV_ADDR", "02000000000a"_hex}}));

  const auto read = [](Value subtypes) { return made(P2PParseMorvaneIESubtypeList, borrowedRef(subtypes)); };
  EXPECT_EQ(read("0001ff"_hex), D{});
  EXPECT_EQ(read("000102 0102  090101 00  040110"_hex + ByteString(16)), D{});
  EXPECT_EQ(read("000103 0102"_hex), Value{});
  EXPECT_EQ(read("030106 000000000000 030906 02000000000a"_hex)["P2P_DEV_ADDR"], "02000000000a"_hex);
  EXPECT_EQ(read("04010f"_hex + ByteString(15))["P2P_NOA"]["P2P_NOA_DESC_ARRAY"].as<Array>().value().size(), 1);
}

TEST(P2PFrames, NegotiateAndInvite) {
  const auto negotiate = [](const P2PChannelList* list, const P2PDeviceInfo* info) {
    return made(P2PAllocGONegReqFrm, 9, 0x25, 1, 15, 5, 20, 81, 6, address, list, info);
  };
  EXPECT_EQ(negotiate(&channels, &device),
            "0409506f9a09 00 09"_hex +
                p2p("0202002501 0401000f 0502000514 0602005106 09060002000000000a"_hex + channelList + deviceInfo) +
                wps("100800020188"_hex));
  EXPECT_EQ(negotiate(&noChannels, &device), Value{});
  EXPECT_EQ(negotiate(&channels, nullptr), Value{});

  constexpr P2POperatingChannel operating{{'U', 'S', 4}, 81, 6};
  const auto where = "11 0500 555304 5106 07 0600 02000000000a"_hex;
  const ByteString ssid(33, 'g');
  const auto invite = [&](std::size_t ssidLength) {
    return made(P2PAllocInvitationRequest, 9, 5, 20, 1, &operating, address, &channels, address, ssid.data(),
                ssidLength, &device);
  };
  EXPECT_EQ(invite(1), "0409506f9a09 03 09"_hex + p2p("0502000514 12010001"_hex + where + channelList +
                                                      "0f 0700 02000000000a 67"_hex + deviceInfo));
  EXPECT_EQ(invite(0), Value{});
  EXPECT_EQ(invite(33), Value{});
  EXPECT_EQ(parsed(P2PParseInvitationRequest, invite(1))["P2P_PUB_AF_KEY_P2P_ELEMS"]["P2P_INVITATION_FLAGS"], 1);
  EXPECT_EQ(parsed(P2PParseInvitationResponse, invite(1)), Value{});
  EXPECT_EQ(parsed(P2PParseInvitationRequest, "0409506f9a09 03 09"_hex), Value{});

  EXPECT_EQ(made(P2PAllocInvitationResponse, 9, 0, 5, 20, &operating, address, &noChannels),
            "0409506f9a09 04 09"_hex + p2p("00010000 0502000514"_hex + where + "0b 0300 555304"_hex));
  EXPECT_EQ(made(P2PAllocInvitationResponse, 9, 0, 5, 20, nullptr, nullptr, nullptr), Value{});
  const D refusal{{"P2P_STATUS", 1}, {"P2P_CFG_TO", D{{"P2P_GO_CFG_TO", 50}, {"P2P_CLI_CFG_TO", 2000}}}};
  EXPECT_EQ(
      parsed(P2PParseInvitationResponse, made(P2PAllocInvitationResponse, 9, 1, 5, 200, nullptr, nullptr, nullptr)),
      (D{{"P2P_PUB_AF_KEY_SUBTYPE", 4}, {"P2P_PUB_AF_KEY_TOKEN", 9}, {"P2P_PUB_AF_KEY_P2P_ELEMS", refusal}}));
  EXPECT_STREQ(P2PStatusCodeToString(258), "Incompatible parameters");
  EXPECT_STREQ(P2PStatusCodeToString(12), "Unknown");
}

TEST(P2PAttributes, GiveTheirKeys) {
  const std::tuple<ByteString, const char*, Value> cases[] = {
      {"00010001 00010002 dd0100ff"_hex, "P2P_STATUS", 1},
      {"12010001 12010002"_hex, "P2P_INVITATION_FLAGS", 2},
      {"0401000f"_hex, "P2P_GO_INTENT", D{{"P2P_GO_INTENT_TIE_BREAKER", true}, {"P2P_GO_INTENT", 7}}},
      {"0602005106"_hex, "P2P_CHANNEL", D{{"P2P_CHAN_REG_CLASS", 81}, {"P2P_CHAN_NUM", 6}}},
      {"0b 0900 555304 51 02 0106 ffff"_hex, "P2P_CHAN_LIST",
       D{{"P2P_CHAN_LIST_CC", "US\4"},
         {"P2P_CHAN_LIST_ARRAY",
          Array{D{{"P2P_CHAN_ENTRY_REG_CLASS", 81}, {"P2P_CHAN_ENTRY_CHAN_ARRAY", Array{1, 6}}}}}}},
      {"0c 0f00 07 8a 04 01000000 02000000 03000000"_hex, "P2P_NOA",
       D{{"P2P_NOA_INDEX", 7},
         {"P2P_NOA_CTW", 10},
         {"P2P_NOA_OPP_PS_ENABLED", true},
         {"P2P_NOA_DESC_ARRAY", Array{D{{"P2P_NOA_COUNT_TYPE", 4},
                                        {"P2P_NOA_DURATION", 1},
                                        {"P2P_NOA_INTERVAL", 2},
                                        {"P2P_NOA_START_TIME", 3}}}}}},
      {deviceInfo + "0e 0000"_hex, "P2P_GROUP_INFO", D{}},
      {"0f 0600 02000000000a"_hex, "P2P_GROUP_ID", D{{"P2P_GROUP_ID_ADDR", addressEntries}}},
      {"0f 0700 02000000000a e9"_hex, "P2P_GROUP_ID",
       D{{"P2P_GROUP_ID_ADDR", addressEntries},
         {"P2P_GROUP_ID_SSID", D{{"P2P_SSID_STR", "é"}, {"P2P_SSID_BYTES", "e9"_hex}}}}},
      {"10 0d00 02000000000a 01 02000000000a"_hex, "P2P_INTERFACE",
       D{{"P2P_INTERFACE_DEV_ADDR", addressEntries}, {"P2P_INTERFACE_ADDR_ARRAY", Array{addressEntries}}}},
      {"11 0500 555304 5106"_hex, "P2P_OPERATING_CHANNEL",
       D{{"P2P_CC_STR", "US"}, {"P2P_CC_STR_BYTES", "555304"_hex}, {"P2P_OP_CLASS", 81}, {"P2P_CHAN_NUM", 6}}},
  };
  for (const auto& [attributes, key, expected] : cases)
    EXPECT_EQ(parsed(P2PParseSubelements, attributes)[key], expected);
}

TEST(P2PAttributes, OneMalformedFailsAll) {
  const ByteString malformed[] = {
      "00"_hex,
      "00 0200 01"_hex,
      "00 0000"_hex,
      "03 0500 0200000000"_hex,
      "05 0100 05"_hex,
      "0b 0300 555304"_hex,
      "0b 0800 555304 5100 510101"_hex,
      "0b 0900 555304 510101 510201"_hex,
      "0c 0300 07 8a 04"_hex,
      "0d 1500 02000000000a 0188 000a0050f2040005 01 1011 0000"_hex,
      "0d 1600 02000000000a 0188 000a0050f2040005 00 1011 0002 68"_hex,
      "0d 1600 02000000000a 0188 000a0050f2040005 00 1011 0001 ff"_hex,
      "0e 1e00 1d"_hex + ByteString(29),  // a byte behind the client's name
      "0e 1d00 1d"_hex + ByteString(28),
      "0f 0500 0200000000"_hex,
      "0f 2700"_hex + ByteString(39),
      "10 0d00 02000000000a 02 02000000000a"_hex,
      "11 0400 555304 51"_hex,
  };
  for (const auto& attribute : malformed) {
    EXPECT_EQ(parsed(P2PParseSubelements, "00010001"_hex + attribute), Value{}) << platform::hexString(attribute);
  }
  EXPECT_EQ(parsed(P2PParseSubelements, ByteString{}), Value{});
}

D response(std::size_t dataSize) {
  return {{"P2P_SERVICE_TLV_PROTO_TYPE", 1},
          {"P2P_SERVICE_TLV_TRANS_ID", 5},
          {"P2P_SERVICE_TLV_STATUS_CODE", 2},
          {"P2P_SERVICE_TLV_DATA", ByteString(dataSize, 0xAB)}};
}

TEST(ServiceDiscovery, Requests) {
  Value services = Array{
      D{{"P2P_SERVICE_TLV_PROTO_TYPE", 1}, {"P2P_SERVICE_TLV_TRANS_ID", 5}, {"P2P_SERVICE_TLV_DATA", "0200"_hex}}};
  const auto frame = made(P2PAllocInitialReqFrm, 9, 0x0102, borrowedRef(services));
  EXPECT_EQ(frame, "040a09 6c020000 1000 dddd 0c00 506f9a09 0201 0400 0105 0200"_hex);
  EXPECT_EQ(
      parsed(P2PParseGASInitialRequestFrame, frame),
      (D{{"GAS_DIALOG_TOKEN", 9}, {"GAS_SERVICE_UPDATE_INDICATOR", 258}, {"P2P_GAS_SERVICE_TLV_LIST", services}}));
  EXPECT_EQ(parsed(MorvaneParseGASInitialRequestFrame, frame), Value{});
  EXPECT_EQ(made(MorvaneAllocInitialReqFrm, 9, 0, borrowedRef(services)), Value{});

  for (const auto& malformed :
       {"040a09 6c020000 0b00 dddd 0600 506f9a09 0201"_hex, "040a09 6c027f00 0a00 dddd 0600 506f9a09 0201"_hex,
        "040a09 6c020000 0900 dddd 0500 506f9a09 02"_hex, "040a09 6c020000 0b00 dddd 0600 506f9a09 0201 00"_hex,
        "040a09 6c020000 0d00 dddd 0900 506f9a09 0201 0100 01"_hex,
        "040a09 6c020000 0e00 dddd 0a00 506f9a09 0201 0300 0105"_hex}) {
    EXPECT_EQ(parsed(P2PParseGASInitialRequestFrame, malformed), Value{}) << platform::hexString(malformed);
  }

  D service{{"MORVANE_SERVICE_TLV_DATA_TYPE", 3},
            {"MORVANE_SERVICE_TLV_KEY_TRANS_ID", 5},
            {"MORVANE_SERVICE_TLV_KEY_DATA", "0002 6869"_hex}};
  services = Array{service};
  const auto makerFrame = made(MorvaneAllocInitialReqFrm, 9, 0, borrowedRef(services));
  EXPECT_EQ(makerFrame, "040a09 6c020000 1200 dddd 0e00 024d5605 0000 0600 0305 00026869"_hex);
  service.set("MORVANE_SERVICE_TLV_KEY_DATA", D{{"SSID", "6869"_hex}, {"SSID_STR", "hi"}});
  EXPECT_EQ(parsed(MorvaneParseGASInitialRequestFrame, makerFrame)["MORVANE_GAS_SERVICE_TLV_LIST"], Array{service});

  ByteString comeback(3);
  P2PInitComebackReq(comeback.data(), 9);
  EXPECT_EQ(comeback, "040c09"_hex);
  EXPECT_EQ(parsed(P2PParseComebackRequest, comeback), (D{{"GAS_DIALOG_TOKEN", 9}}));
}

TEST(ServiceDiscovery, ResponsesInOneFrame) {
  Value services = Array{response(1)};
  const auto frame = made(P2PAllocInitialRespFrm, 9, 3, 0x0102, borrowedRef(services));
  EXPECT_EQ(frame, "040b09 0300 0000 6c027f00 1000 dddd 0c00 506f9a09 0201 0400 010502 ab"_hex);
  EXPECT_EQ(parsed(P2PParseGASInitialResponseFrame, frame)["P2P_GAS_SERVICE_TLV_LIST"], services);

  const auto comeBack = made(P2PAllocInitialRespFrm, 9, 3, 0, nullptr);
  EXPECT_EQ(comeBack, "040b09 0300 0100 6c027f00 0000"_hex);
  EXPECT_EQ(parsed(P2PParseGASInitialResponseFrame, comeBack),
            (D{{"GAS_DIALOG_TOKEN", 9}, {"P2P_GAS_IEEE_STATUS_CODE", 3}}));
  EXPECT_EQ(parsed(P2PParseGASInitialResponseFrame, "040b09 0300 0000 6c027f00 0000"_hex), Value{});
  EXPECT_EQ(made(P2PAllocComebackResp, 9, 3), "040d09 0300 00 0000 6c027f00 0000"_hex);

  for (const auto& [dataSize, frameCount] : {std::pair{1772, 1}, {1773, 3}, {0, 0}, {65530, 0}}) {
    services = Array{response(dataSize)};
    const auto frames = made(P2PAllocServiceDiscoveryResp, 9, 0, 0, borrowedRef(services));
    EXPECT_EQ(frames.as<Array>().value_or(Array{}).size(), frameCount);
    EXPECT_EQ(made(P2PAllocInitialRespFrm, 9, 0, 0, borrowedRef(services)).isNull(), frameCount != 1);
  }
}

TEST(ServiceDiscovery, FragmentsAreJoinedOnlyWholeAndInOrder) {
  Value services = Array{response(3985)};
  const auto frames = made(P2PAllocComebackRespList, 9, 3, 7, borrowedRef(services)).as<Array>().value();
  ASSERT_EQ(frames.size(), 4);
  EXPECT_EQ(frames[0], "040b09 0000 0100 6c027f00 0000"_hex);
  EXPECT_EQ(frames[2], "040d09 0300 81 0000 6c027f00 fa06"_hex + ByteString(1786, 0xAB));
  EXPECT_EQ(frames[3], "040d09 0300 02 0000 6c027f00 ac01"_hex + ByteString(428, 0xAB));

  std::uint8_t hasMore = 0;
  const auto fragment = [&](std::size_t number) {
    return parsed(P2PParseComebackResponse, frames[number + 1], &hasMore);
  };
  const auto join = [](Value fragments) { return made(P2PParseComebackResponseFragmentList, borrowedRef(fragments)); };
  EXPECT_EQ(join(Array{fragment(0), fragment(1), fragment(2)}), (D{{"GAS_DIALOG_TOKEN", 9},
                                                                   {"P2P_GAS_IEEE_STATUS_CODE", 3},
                                                                   {"GAS_SERVICE_UPDATE_INDICATOR", 7},
                                                                   {"P2P_GAS_SERVICE_TLV_LIST", services}}));
  EXPECT_EQ(hasMore, 0);
  EXPECT_EQ(join(Array{}), (D{{"GAS_DIALOG_TOKEN", 0}, {"P2P_GAS_IEEE_STATUS_CODE", 0}}));
  for (const auto& [key, value] : D{{"GAS_DIALOG_TOKEN", 8},
                                    {"P2P_GAS_IEEE_STATUS_CODE", 0},
                                    {"P2P_GAS_FRAG_NUMBER", 3},
                                    {"P2P_GAS_MORE_COMING", true},
                                    {"P2P_QUERY_RESP_DATA", "ab"_hex}}) {
    auto last = fragment(2);
    last.get<D>()->set(key, value);
    EXPECT_EQ(join(Array{fragment(0), fragment(1), last}), Value{}) << key.description();
  }

  EXPECT_EQ(parsed(P2PParseComebackResponse, "040d09 0300 80 0000 6c027f00 0100"_hex, &hasMore), Value{});
  EXPECT_EQ(hasMore, 1);
}

}  // namespace
}  // namespace wlanctl
