#pragma once

#include "WlanCtl/WlanCtlAPI/Get/Query.h"

/// Unlike the other typed gets, these return the error of a failed request unmapped.
namespace wlanctl {

/// Takes "ROAM_PROF_BAND" from the dictionary.
std::int32_t getRoamProfile(Query& query, Dictionary& dictionary);
/// Takes "UCM_PROFILE_INDEX" from the dictionary.
std::int32_t getUCMProfile(Query& query, Dictionary& dictionary);
std::int32_t getLQMSummary(Query& query, Dictionary& into);

}  // namespace wlanctl
