// Keeps the public header fit for C: all other sources read it as C++.
#include "WlanCtl/Morvane80211API.h"
