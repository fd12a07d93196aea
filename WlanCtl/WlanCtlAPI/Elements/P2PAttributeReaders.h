#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/value/Value.h"

/// Each takes the joined contents of all elements of its kind, and gives a dictionary or, for a malformed list, null.
namespace wlanctl {

platform::Value readP2PAttributes(ByteView attributes);
/// An entry that is malformed inside is left out.
platform::Value readMakerSubtypes(ByteView subtypes);

}  // namespace wlanctl
