/*
 * Maps an operating class number to a mask of driver channel flags through a constant table. Each
 * row joins a band and a width with the extension channel and DFS flags where the table lists
 * them. The lookup scans the rows and compares class numbers, so it does not depend on their
 * order.
 */
#include "WlanCtl/WlanCtlAPI/Elements/OperatingClassFlags.h"

#include <algorithm>

#include "platform/drvbus/ChannelFlags.h"

namespace wlanctl {
namespace {

using enum platform::drvbus::ChannelFlag;

// A fold over `|` needs at least one argument, so a row without flags would not compile.
constexpr std::uint32_t flags(auto... each) { return (platform::rawValue(each) | ...); }

struct Row {
  std::uint8_t operatingClass;
  std::uint32_t flags;
};

// Class 83 sets `extensionChannelAbove` and class 84 leaves it out, which tells these two 40 MHz
// classes apart. Others share a mask, such as 129 and 130, so a class cannot be recovered from its
// flags.
constexpr Row rows[] = {
    {81, flags(band2_4GHz, width20MHz)},
    {82, flags(band2_4GHz, width20MHz)},
    {83, flags(band2_4GHz, width40MHz, extensionChannelAbove)},
    {84, flags(band2_4GHz, width40MHz)},
    {115, flags(band5GHz, width20MHz)},
    {116, flags(band5GHz, width40MHz, extensionChannelAbove)},
    {117, flags(band5GHz, width40MHz)},
    {118, flags(band5GHz, width20MHz, dfs)},
    {119, flags(band5GHz, width40MHz, extensionChannelAbove, dfs)},
    {120, flags(band5GHz, width40MHz, dfs)},
    {121, flags(band5GHz, width20MHz, dfs)},
    {122, flags(band5GHz, width40MHz, extensionChannelAbove, dfs)},
    {123, flags(band5GHz, width40MHz, dfs)},
    {124, flags(band5GHz, width20MHz)},
    {125, flags(band5GHz, width20MHz)},
    {126, flags(band5GHz, width40MHz, extensionChannelAbove)},
    {127, flags(band5GHz, width40MHz)},
    {128, flags(band5GHz, width80MHz)},
    {129, flags(band5GHz, width160MHz)},
    {130, flags(band5GHz, width160MHz)},
    {131, flags(band6GHz, width20MHz)},
    {132, flags(band6GHz, width40MHz)},
    {133, flags(band6GHz, width80MHz)},
    {134, flags(band6GHz, width160MHz)},
    {135, flags(band6GHz, width160MHz)},
    {136, flags(band6GHz, width20MHz)},
    {137, flags(band6GHz, width320MHz)},
};

}  // namespace

std::uint32_t channelFlagsFromOperatingClass(std::uint8_t operatingClass) {
  const auto* row = std::ranges::find(rows, operatingClass, &Row::operatingClass);
  return row != std::end(rows) ? row->flags : 0;
}

}  // namespace wlanctl
