/*
 * Plays the access points' part in ANQP queries, which a station makes before it joins a network.
 * `start` checks and parses the request, collects the answers of the configured networks at once
 * and lets the survey run for a time that grows with the number of networks asked. When that time
 * is over, `reportEnd` posts the outcome that `start` has summed up, and the reader fetches the
 * results through a request of their own.
 */
#include "standins/radio/Station/ANQPClient.h"

#include "standins/radio/Base/Writer.h"
#include "standins/radio/Station/Announcements.h"

namespace standins::radio {

using namespace drvbus;

namespace {

constexpr auto timePerNetwork = 30ms;

struct ElementHeader {
  std::uint16_t infoID;
  std::uint16_t length;
};
constexpr std::uint16_t vendorSpecific = 0xDDDD;
/// This is a position within the body of a Hotspot 2.0 element.
constexpr std::size_t subtypeOffset = 4;
// The subtypes that a query lists begin here. A body of 8 bytes names two of them, in bytes 6 and
// 7.
constexpr std::size_t payloadOffset = 6;

/// The IEEE query list comes first; that of Hotspot 2.0 may follow.
struct Query {
  std::set<std::uint16_t> infoIDs;
  std::set<std::uint8_t> hotspotSubtypes;

  // Returns nothing if an element claims more bytes than are left. A rest of fewer than four bytes
  // is ignored, and an empty query is valid but asks for nothing.
  static std::optional<Query> read(ByteView bytes) {
    Query query;
    while (const auto header = loadPrefix<ElementHeader>(bytes)) {
      bytes = bytes.subspan(sizeof *header);
      if (header->length > bytes.size()) return std::nullopt;
      query.add(header->infoID, bytes.first(header->length));
      bytes = bytes.subspan(header->length);
    }
    return query;
  }

  void add(std::uint16_t infoID, ByteView list) {
    if (infoID == vendorSpecific) {
      if (list.size() > payloadOffset) hotspotSubtypes.insert(list.begin() + payloadOffset, list.end());
      return;
    }
    // The IDs take two bytes each, so a list of five bytes gives two and its last byte is ignored.
    for (; const auto id = loadPrefix<std::uint16_t>(list); list = list.subspan(sizeof *id)) infoIDs.insert(*id);
  }

  // Vendor elements all share one ID, so they are told apart by the subtype in their body.
  bool asksFor(const ANQPElement& element) const {
    if (element.infoID != vendorSpecific) return infoIDs.contains(element.infoID);
    return element.body.size() > subtypeOffset && hotspotSubtypes.contains(element.body[subtypeOffset]);
  }
};

morvane80211_gas_result answerOf(const Network& network, const Query& query) {
  Writer elements;
  for (const auto& element : anqpElementsOf(network)) {
    if (query.asksFor(element)) elements.u16(element.infoID).u16(element.body.size()).bytes(element.body);
  }
  morvane80211_gas_result result{.channel = network.channel, .bssid = network.bssid};
  // The length is that of the part which fitted into the record, not of all that was written.
  result.length = copyPrefix(result.elements, elements.view());
  return result;
}

}  // namespace

ANQPClient::ANQPClient(Chip& chip) : Survey{chip} {
  chip.requests.on(Request::gasRequest, Direction::set, Role::infrastructure, [this](Call& call) {
    const auto request = loadPrefix<morvane80211_gas_request>(call.input);
    return request ? start(readerOf(call), *request) : errors::invalidArgument;
  });
  chip.requests.on(Request::gasResults, Direction::get, Role::infrastructure,
                   [this](Call& call) { return answerWithNext(call); });
}

std::int32_t ANQPClient::start(const Reader& reader, const morvane80211_gas_request& request) {
  if (!chip_.isPowered()) return errors::poweredOff;
  if (isRunning()) return errors::busy;
  // If the excess is larger than the size, the difference wraps to a huge number, which the next
  // check refuses.
  const std::size_t querySize = request.query_size - request.querySizeExcess;
  if (querySize > request.query.size() || request.num_networks > request.networks.size()) {
    return errors::invalidArgument;
  }
  const auto query = Query::read(std::span{request.query}.first(querySize));
  if (!query) return errors::invalidArgument;

  // This outcome stands if no network answers.
  outcome_ = {.status = GASStatus::timedOut};
  auto& results = begin(reader);
  const auto& networks = chip_.configuration.networks;
  for (const auto& asked : std::span{request.networks}.first(request.num_networks)) {
    const auto network = std::ranges::find(networks, asked.bssid, &Network::bssid);
    // A network answers only if it is asked on the channel it uses.
    if (network == networks.end() || network->channel != asked.channel) continue;
    const auto result = answerOf(*network, *query);
    if (result.length == 0) continue;
    results.push_back(copyOf(bytesOf(result)));
    // The first answer replaces the timeout status. Results of 40 and 60 bytes end as a data size
    // of 60, the largest, and a count of 2.
    outcome_ = {std::max<std::uint32_t>(outcome_.data_size, result.length), outcome_.num_results + 1};
  }
  // Networks that stay silent take their time too: three asked make 90 ms, however many answer.
  runFor(timePerNetwork * request.num_networks);
  return 0;
}

void ANQPClient::reportEnd() {
  // If the power went off meanwhile, the collected results are thrown away, but the event is still
  // posted so that the reader does not wait in vain.
  if (!chip_.isPowered()) {
    outcome_ = {.status = GASStatus::poweredOff};
    discard();
  }
  chip_.post(Role::infrastructure, Event::gasDone, bytesOf(outcome_));
}

}  // namespace standins::radio
