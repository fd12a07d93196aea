/*
 * Measures how a list of scan results copes with many access points, from adding raw records to
 * taking the finished results. The index of a record determines its address, name, band and
 * strength, so the input is the same in each run. The three cases differ in how many access points
 * share a name and in how often the records are added.
 */
#include <benchmark/benchmark.h>

#include "WlanCtl/WlanCtlAPI/Elements/Parsers.h"
#include "WlanCtl/WlanCtlAPI/Scan/ScanResultList.h"
#include "platform/drvbus/ChannelFlags.h"
#include "testing/ElementBytes.h"

namespace wlanctl {
namespace {

using platform::asBytes, platform::bytesOf, platform::copyOf;

// The index fills the last two bytes, so addresses are distinct up to 65535: 300 becomes
// 02:00:00:00:01:2c.
MACAddress bssidOf(int index) {
  return {2, 0, 0, 0, static_cast<std::uint8_t>(index >> 8), static_cast<std::uint8_t>(index)};
}
ByteString ssidOf(int index) { return copyOf(asBytes(fmt::format("Network {}", index))); }

/// What a well-equipped access point sends, filled up to the capacity of a record. It announces the next one.
ByteString elementsOf(int index, const ByteString& nextSSID) {
  // Address and name must both belong to the next index, so that the report fits the record made
  // for it.
  const auto report =
      "000d 8305 ff"_hex + copyOf(bssidOf(index + 1)) + copyOf(bytesOf(shortSSIDOf(nextSSID))) + "42 00"_hex;
  auto blob =
      element(7, "555320 24041e 34041e 640c1e 95051e"_hex) + element(11, "0300 20 0000"_hex) +
      element(45, ByteString(26, 0xFF)) + element(48, "0100 000fac04 0100 000fac04 0200 000fac02 000fac08 8c00"_hex) +
      element(54, "3412 01"_hex) + element(61, ByteString(22, 5)) + element(107, "53 0108 02005e0a45e6"_hex) +
      element(127, ByteString(8, 8)) + element(191, ByteString(12, 1)) + element(192, "012a00 fcff"_hex) +
      element(201, report) + element(255, "23"_hex + ByteString(26)) +
      element(255, "24 f43f02 85 fcff 250b272f06"_hex) + element(221, "506f9a16 010140"_hex) +
      element(221, "506f9a10 14 0100"_hex) + element(221, "00a04000 0003 81ff7f 0102 5456"_hex) +
      element(221,
              "0050f204 104a000110 1044000102 103b000103 10470010"_hex + ByteString(16) +
                  "1021000141 1023000142 1024000143 1042000144 10540008 00060050f2040001 1011000145 100800020188"_hex);
  while (blob.size() + 34 <= ScanRecord::elementRoom) blob = blob + element(221, ByteString(32, 0xEE));
  // Each filler takes 34 bytes, a header of 2 and a body of 32, so fewer than 34 bytes of the room
  // stay free.
  return blob;
}

/// Every other access point is on 6 GHz, and later ones are stronger, so that merging has to replace.
ScanRecord recordOf(int index, int perSSID) {
  const auto band = index % 2 == 0 ? drvbus::ChannelFlag::band5GHz : drvbus::ChannelFlag::band6GHz;
  // With four to a name the strengths run from -90 to -87 in order of index; with one they are all
  // -90.
  ScanRecord record{.version = 1,
                    .channel{1, 37, rawValue(band)},
                    .rssi = static_cast<std::int16_t>(index % perSSID - 90),
                    .capabilities = ScanRecord::ess | ScanRecord::privacy,
                    .bssid = bssidOf(index),
                    .num_rates = 8};
  // Consecutive indices share a name: with four to a name, 4 to 7 are "Network 1", and 7 announces
  // "Network 2".
  record.ssid_len = platform::copyPrefix(record.ssid, ssidOf(index / perSSID));
  record.ie_len = platform::copyPrefix(record.elements, elementsOf(index, ssidOf((index + 1) / perSSID)));
  return record;
}

/// A second pass brings nothing but duplicates.
void scan(benchmark::State& state, int perSSID, int passes) {
  std::vector<ScanRecord> records;
  for (int index = 0; index < state.range(); ++index) records.push_back(recordOf(index, perSSID));
  const ScanParameters parameters{.flags = ScanParameters::includesOriginatingChannels};

  for (auto _ : state) {
    // A fresh list for each iteration, or the later ones would meet nothing but duplicates.
    ScanResultList list{parameters, {.has6GHz = true, .reads6GHzElements = true}, false};
    for (int pass = 0; pass < passes; ++pass) {
      for (const auto& record : records) list.add(record);
    }
    // Waits until the records are in, because a report names the access point whose record comes
    // next.
    list.applyNeighborReports();
    // One result is expected for each name, however many passes there were: 2000 records with four
    // to a name give 500. The sizes must therefore be multiples of `perSSID`.
    if (std::ssize(list.take()) != state.range() / perSSID) state.SkipWithError("results were lost");
  }
  // Counts whole records, including any room that their elements leave unused.
  state.SetBytesProcessed(state.iterations() * passes * records.size() * sizeof(ScanRecord));
  state.SetComplexityN(state.range());
}

void sizes(benchmark::internal::Benchmark* benchmark) {
  // The fit of the growth relies on `scan` setting the N of each run.
  benchmark->Arg(100)->Arg(500)->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond)->Complexity();
}

BENCHMARK_CAPTURE(scan, distinct, 1, 1)->Apply(sizes);
BENCHMARK_CAPTURE(scan, duplicated, 1, 2)->Apply(sizes);
BENCHMARK_CAPTURE(scan, merged, 4, 1)->Apply(sizes);

}  // namespace
}  // namespace wlanctl
