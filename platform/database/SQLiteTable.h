#pragma once

#include <map>

#include "platform/files/Files.h"

namespace platform {

/// The numbers of each column, under its name in lower case: SQL names know no case.
using NumberColumns = std::map<std::string, std::vector<double>>;

/// Reads the first rows of a table in a database file. None, with the reason in the log, when that fails. SQLite works
/// on a copy in memory and never opens the file.
std::optional<NumberColumns> readSQLiteTable(const Path& file, std::string_view table, std::size_t mostRows);

}  // namespace platform
