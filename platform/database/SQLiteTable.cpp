#include "platform/database/SQLiteTable.h"

#include <sqlite3.h>

#include "platform/log/LogHandle.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

std::string quotedIdentifier(std::string_view name) {
  std::string quoted = "\"";
  for (const char character : name) quoted.append(character == '"' ? 2 : 1, character);
  return quoted + '"';
}

/// SQLite refuses an image in memory whose header says that its file was written with a write-ahead log (WAL).
void markAsRollbackJournal(ByteString& image) {
  constexpr std::size_t writeVersion = 18, readVersion = 19;
  constexpr std::uint8_t rollbackJournal = 1, writeAheadLog = 2;
  if (image.size() <= readVersion || image[readVersion] != writeAheadLog) return;
  image[writeVersion] = image[readVersion] = rollbackJournal;
}

std::optional<NumberColumns> selectColumns(sqlite3* database, std::string_view table, std::size_t mostRows) {
  const auto query = fmt::format("SELECT * FROM {} LIMIT {}", quotedIdentifier(table), mostRows);
  sqlite3_stmt* rows = nullptr;
  if (sqlite3_prepare_v2(database, query.c_str(), -1, &rows, nullptr) != SQLITE_OK) return std::nullopt;
  const std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> finalizer{rows, sqlite3_finalize};

  std::vector<std::vector<double>> values(sqlite3_column_count(rows));
  for (int status; (status = sqlite3_step(rows)) != SQLITE_DONE;) {
    if (status != SQLITE_ROW) return std::nullopt;
    for (int column = 0; column < std::ssize(values); ++column) {
      values[column].push_back(sqlite3_column_double(rows, column));
    }
  }
  NumberColumns columns;
  for (int column = 0; column < std::ssize(values); ++column) {
    columns.emplace(lowercased(sqlite3_column_name(rows, column)), std::move(values[column]));
  }
  return columns;
}

}  // namespace

std::optional<NumberColumns> readSQLiteTable(const Path& file, std::string_view table, std::size_t mostRows) {
  const auto failure = [&](std::string_view reason) {
    LogHandle{"morvanesys.platform", "database"}.logError("Failed to open database with message '{}' for file {}",
                                                          reason, file.string());
    return std::nullopt;
  };
  ByteString image;
  try {
    image = Files::current().read(file).value_or(ByteString{});
  } catch (const FileError& error) {
    return failure(error.what());
  }
  markAsRollbackJournal(image);

  sqlite3* database = nullptr;
  const auto status = sqlite3_open(":memory:", &database);
  const std::unique_ptr<sqlite3, decltype(&sqlite3_close)> closer{database, sqlite3_close};
  const bool isOpen =
      status == SQLITE_OK && sqlite3_deserialize(database, "main", image.data(), std::ssize(image), std::ssize(image),
                                                 SQLITE_DESERIALIZE_READONLY) == SQLITE_OK;
  auto columns = isOpen ? selectColumns(database, table, mostRows) : std::nullopt;
  if (!columns) return failure(sqlite3_errmsg(database));
  return columns;
}

}  // namespace platform
