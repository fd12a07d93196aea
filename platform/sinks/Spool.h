#pragma once

#include "platform/files/Files.h"
#include "platform/value/Value.h"

namespace platform {

/// The records that a program leaves for one service: a line of JSON each, with its time, in
/// <service>/<program>.jsonl of the state directory. A file that would grow beyond `fullFile` is kept as the one older
/// generation, and a record larger than that is refused, so a spool holds at most twice that. Any thread may call.
class Spool {
 public:
  static constexpr std::uint64_t fullFile = 8 << 20;

  /// The spool of the current process.
  explicit Spool(std::string_view service);
  Spool(std::string_view service, std::string_view program);

  /// False, with the reason in the log, when the record could not be stored.
  bool append(Dictionary record) const;
  /// The records of the newer generation, oldest first, with the kinds that JSON has.
  std::vector<Dictionary> records() const;

 private:
  Path path_;
};

}  // namespace platform
