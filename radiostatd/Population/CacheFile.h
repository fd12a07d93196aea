#pragma once

#include "platform/files/Files.h"
#include "platform/value/Archive.h"
#include "radiostatd/Base/Base.h"

namespace radiostatd {

/// A file of the daemon's temporary directory that holds one archived value. Failures are logged, and cost only what
/// the file would have kept.
class CacheFile {
 public:
  constexpr CacheFile(std::string_view name, Value::Kind root, KindSet kinds)
      : name_{name}, root_{root}, kinds_{kinds} {}

  bool exists() const;
  /// Null when the file is missing or damaged. A damaged one is set aside as "<name>.damaged".
  Value read() const;
  bool write(const Value& value) const;
  void remove() const;

 private:
  /// Runs `operation` on the file's path and tells whether it succeeded.
  bool withPath(const std::function<void(const Path&)>& operation) const;

  std::string_view name_;
  Value::Kind root_;
  KindSet kinds_;
};

}  // namespace radiostatd
