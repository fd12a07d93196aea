#pragma once

#include <map>

#include "frameworks/radiostat/GroupType.h"
#include "frameworks/radiostat/Message.h"
#include "platform/files/Files.h"

namespace radiostat {

/// Makes a message of its own from the template that a group type has under `key`: no field is set, the identity is
/// new and the metric identifier is the template's. Gives none without such a template. Any thread may call this.
std::optional<Message> makeMessage(GroupType groupType, std::string_view key);

/// The same for the daemon's own messages, whose keys the compiler checks.
Message makeMessage(RecordKey key);

/// The templates of a group type as its model files have them.
struct Model {
  std::map<std::string, Message> templates;
  bool isComplete = true;  ///< False when the folder is missing or empty, or one of its entries is no model file.
};

/// Reads the installed files "radiostat/resources/<group type>/<key>.rsm". An entry that is no model file is skipped.
Model readModel(GroupType groupType);

/// Writes the model files of all group types below a resource directory. Throws `FileError`.
void writeModels(const platform::Path& resourceDirectory);

}  // namespace radiostat
