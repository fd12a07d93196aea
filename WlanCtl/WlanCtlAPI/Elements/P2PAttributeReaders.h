#pragma once

#include "WlanCtl/WlanCtlAPI/Base.h"
#include "platform/value/Value.h"

/// Each reader takes the joined contents of all elements of its kind. It returns a dictionary, or null for a malformed
/// list.
namespace wlanctl {

platform::Value readP2PAttributes(ByteView attributes);
/// An entry with malformed contents is left out.
platform::Value readMakerSubtypes(ByteView subtypes);

}  // namespace wlanctl
