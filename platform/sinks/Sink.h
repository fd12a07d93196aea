#pragma once

#include "platform/value/Value.h"

namespace platform {

/// Stands where a reporting service of the machine would: what it accepts goes to the `Spool` of its name, and nothing
/// leaves the machine. The file sinks.json of the configuration directory can make it fail:
///
///     {"placefinder": "absent", "telem": "refusing"}
class Sink {
 public:
  enum class State {
    working,
    refusing,  ///< The service is there and accepts nothing.
    absent,    ///< The service is not installed.
  };

  constexpr explicit Sink(std::string_view name) : name_{name} {}

  std::string_view name() const { return name_; }
  State state() const;
  bool isPresent() const { return state() != State::absent; }
  bool accept(Dictionary record) const;

  /// Changes sinks.json on the current machine, as its administrator would.
  void setState(State state) const;
  /// What the processes of that name have handed over on the current machine, oldest first.
  std::vector<Dictionary> records(std::string_view program) const;

 private:
  std::string_view name_;
};

namespace sinks {
inline constexpr Sink telem{"telem"};              ///< The metrics service.
inline constexpr Sink placefinder{"placefinder"};  ///< The connection-quality reporter of the location services.
inline constexpr Sink symptoms{"symptoms"};        ///< The network-symptom reporter.
inline constexpr Sink faultgrab{"faultgrab"};      ///< Automatic bug capture.
inline constexpr Sink logsnare{"logsnare"};        ///< Capture of a driver's logs.
inline constexpr Sink ruinlog{"ruinlog"};          ///< The crash reporter.
}  // namespace sinks

}  // namespace platform
