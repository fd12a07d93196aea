#include "frameworks/radiostat/Templates.h"

#include "frameworks/radiostat/Log.h"
#include "frameworks/radiostat/MessageForms.h"
#include "platform/system/Directories.h"
#include "platform/value/Archive.h"

namespace radiostat {
namespace {

using platform::Files;
using platform::Path;

constexpr std::int64_t lastGroupWithTemplates = 4;

bool hasTemplate(GroupType groupType, const RecordSchema& record) {
  const auto group = numberOf(groupType);
  return group >= 0 && group <= lastGroupWithTemplates && (record.groups >> group & 1) != 0;
}

Message templateOf(const RecordSchema& record) {
  Message message{record};
  message.setMetricID(record.metricID);
  return message;
}

Path modelDirectory(const Path& resourceDirectory, GroupType groupType) {
  return resourceDirectory / "radiostat/resources" / std::to_string(numberOf(groupType));
}

std::optional<Message> readModelFile(const Path& path) {
  const auto bytes = Files::current().read(path);
  const auto form = bytes ? platform::unarchive(*bytes, platform::KindSet::all()) : std::nullopt;
  const auto* dictionary = form ? form->get<platform::Dictionary>() : nullptr;
  return dictionary ? messageFromDictionary(*dictionary) : std::nullopt;
}

}  // namespace

std::optional<Message> makeMessage(GroupType groupType, std::string_view key) {
  const auto index = findRecordIndex(key);
  if (!index || !hasTemplate(groupType, schema::records[*index])) return std::nullopt;
  return makeMessage(schema::records[*index]);
}

Message makeMessage(RecordKey key) {
  auto message = templateOf(*key.record);
  message.setUUID(platform::UUID::random().description());
  return message;
}

Model readModel(GroupType groupType) {
  const auto directory = modelDirectory(platform::resourceDirectory(), groupType);
  frameworkLog.log("pathForGroup {}", directory.string());
  Model model;
  std::vector<std::string> entries;
  try {
    entries = Files::current().list(directory);
  } catch (const platform::FileError& error) {
    frameworkLog.logError("{}", error.what());
  }
  for (const auto& entry : entries) {
    const auto key = entry.substr(0, entry.find('.'));
    std::optional<Message> message;
    try {
      message = readModelFile(directory / (key + ".rsm"));
    } catch (const platform::FileError& error) {
      frameworkLog.logError("{}", error.what());
    }
    if (message) {
      model.templates.insert_or_assign(key, std::move(*message));
    } else {
      frameworkLog.logError("Failed to unobscure message for key: {}", key);
      model.isComplete = false;
    }
  }
  if (entries.empty()) model.isComplete = false;
  return model;
}

void writeModels(const Path& resourceDirectory) {
  for (std::int64_t group = 1; group <= lastGroupWithTemplates; ++group) {
    const auto groupType = static_cast<GroupType>(group);
    for (const auto& record : schema::records) {
      if (!hasTemplate(groupType, record)) continue;
      Files::current().replace(modelDirectory(resourceDirectory, groupType) / fmt::format("{}.rsm", record.key),
                               platform::archive(toDictionary(templateOf(record))));
    }
  }
}

}  // namespace radiostat
