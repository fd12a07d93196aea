#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// What the firmware leaves for analysis. It is stored under integer keys. A malformed part gives `kM11ParamErr`, and
/// the parts in front of it stay in the dictionary.
namespace wlanctl {

inline constexpr std::size_t trapInfoLength = 528;
inline constexpr std::size_t trapMiniDumpLength = 102'404;
inline constexpr std::size_t linkQualityDumpLength = 98'308;

/// An array under the type of each element.
std::int32_t readTrapInfo(RecordReader record, Dictionary& into);
/// Key 0: the trap as a text, in data. Key 1: its binary record.
std::int32_t readTrapMiniDump(RecordReader record, Dictionary& into);
/// Key 2: the data.
std::int32_t readLinkQualityDump(RecordReader record, Dictionary& into);

}  // namespace wlanctl
