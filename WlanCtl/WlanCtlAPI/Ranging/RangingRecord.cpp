#include "WlanCtl/WlanCtlAPI/Ranging/RangingRecord.h"

namespace wlanctl::ranging {
namespace {

using namespace fields;
using platform::ByteString, platform::ByteView, platform::copyPrefix;

constexpr std::size_t pmkOffset = 40;
constexpr std::size_t longestPMK = 64;
constexpr std::size_t pmkLengthOffset = 104;
constexpr std::size_t returnPartialOffset = 440;

constexpr Field settingFields[] = {
    {36, i16, "RANGING_PEER_FLAGS", mayBeAbsent}, {106, i8, "RANGING_NUM_MEASUREMENTS", mayBeAbsent},
    {120, i16, "RANGING_CORE_MASK", mayBeAbsent}, {124, i8, "RANGING_MODE", mayBeAbsent},
    {128, i32, "RANGING_TIMEOUT", mayBeAbsent},   {132, i16, "RANGING_INTERVAL", mayBeAbsent},
    {134, i16, "RANGING_INGRESS", mayBeAbsent},   {136, i16, "RANGING_EGRESS", mayBeAbsent},
};
static_assert(fitsRecord(settingFields, peerSize));

/// Returns an empty view for a value that is not data.
ByteView dataOf(const Value& value) {
  const auto* data = value.get<ByteString>();
  return data != nullptr ? ByteView{*data} : ByteView{};
}

/// The address is all zero if the peer has none.
std::optional<MACAddress> addressOf(const Value& peer) {
  const auto& given = peer.get<Dictionary>() != nullptr ? peer["STATION_MAC"] : peer;
  if (const auto* text = given.get<std::string>()) return parseMAC(*text);
  MACAddress address{};
  copyPrefix(address, dataOf(given));
  return address;
}

bool writeSettings(RecordWriter entry, const Dictionary& peer) {
  const auto& token = peer["RANGING_TOKEN_ID"];
  const auto* tokenText = token.get<std::string>();
  copyPrefix(entry.bytes(tokenOffset, tokenSize), tokenText != nullptr ? platform::asBytes(*tokenText) : dataOf(token));
  const auto pmkLength = copyPrefix(entry.bytes(pmkOffset, longestPMK), dataOf(peer["RANGING_PMK"]));
  if (pmkLength == 0 && peer.contains("RANGING_PMK")) return false;  // Anybody could answer in the peer's place.
  entry.put<std::uint16_t>(pmkLengthOffset, pmkLength);
  entry.put<std::uint8_t>(returnPartialOffset, peer["RANGING_RETURN_PARTIAL"].as<bool>().value_or(false));
  return writeFields(entry, settingFields, peer);
}

}  // namespace

bool writePeers(RecordWriter record, const Value& peers) {
  record.put<std::uint32_t>(0, version);
  const auto* list = peers.get<Array>();
  if (list == nullptr) return peers.isNull();

  std::uint32_t count = 0;
  for (const auto& peer : *list) {
    const auto address = addressOf(peer);
    if (peer.isNull() || !address) continue;
    if (count == mostPeers) return false;
    const RecordWriter entry = record.bytes(peersOffset + count++ * peerSize, peerSize);
    entry.putBytes(addressOffset, *address);
    const auto* settings = peer.get<Dictionary>();
    if (settings != nullptr && !writeSettings(entry, *settings)) return false;
  }
  record.put<std::uint32_t>(countOffset, count);
  return true;
}

}  // namespace wlanctl::ranging
