#pragma once

#include "WlanCtl/WlanCtlAPI/Fields/Field.h"

/// These functions read the dumps that the firmware leaves for analysis, and store them under integer keys. A malformed
/// part gives `kM11ParamErr`, and the parts before it stay in the dictionary.
namespace wlanctl {

inline constexpr std::size_t trapInfoLength = 528;
inline constexpr std::size_t trapMiniDumpLength = 102'404;
inline constexpr std::size_t linkQualityDumpLength = 98'308;

/// Stores an array under the type of each element.
std::int32_t readTrapInfo(RecordReader record, Dictionary& into);
/// Stores the text of the firmware trap as data under key 0, and its binary record under key 1.
std::int32_t readTrapMiniDump(RecordReader record, Dictionary& into);
/// Stores the data under key 2.
std::int32_t readLinkQualityDump(RecordReader record, Dictionary& into);

}  // namespace wlanctl
