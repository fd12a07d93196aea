#pragma once

#include <functional>
#include <map>

#include "platform/errors/ErrorNumber.h"
#include "platform/radioport/RadioMessages.h"
#include "standins/radio/Configuration/RadioConfiguration.h"

namespace standins::radio {

using radioport::Direction;

/// Tells the processes apart that use the radio.
using ClientID = std::uint64_t;

/// One request while it is being answered.
struct Call {
  Role interface{};
  drvbus::Request number{};
  Direction direction{};
  std::int32_t value = 0;
  ByteView input;
  MutableBytes output;         ///< It starts as a copy of `input`, filled up with zeros.
  std::size_t outputSize = 0;  ///< This many bytes of `output` go back to the caller.
  ClientID client = 0;
  std::uint32_t userClient = 0;  ///< Tells the user clients of `client` apart. It is 0 for an ioctl.

  /// Sets the output and returns the status of the call, which is a failure if the caller's buffer is too small.
  std::int32_t answer(ByteView bytes);
};

/// A request that a radio has received.
struct ReceivedRequest {
  Role interface{};
  drvbus::Request number{};
  Direction direction{};
  ByteString data;  ///< The input of the request.
  std::int32_t status = 0;
};

/// Holds the handler of each request, and the refusals that a test has ordered. A handler returns 0 or a status. A
/// handler that is entered for a role answers only on the interface of that role.
class RequestTable {
 public:
  using Handler = std::function<std::int32_t(Call&)>;
  using Request = drvbus::Request;

  void on(Request number, Direction direction, std::optional<Role> role, Handler handler) {
    entries_[{number, direction}] = {role, std::move(handler)};
  }

  /// `read()` returns the record.
  template <class F>
  void onGet(Request number, std::optional<Role> role, F read) {
    on(number, Direction::get, role, [read](Call& call) { return call.answer(bytesOf(read())); });
  }

  /// `write(record)` returns the status.
  template <PlainData Record, class F>
  void onSet(Request number, std::optional<Role> role, F write) {
    on(number, Direction::set, role, [write](Call& call) -> std::int32_t {
      const auto record = loadPrefix<Record>(call.input);
      if (!record) return errors::invalidArgument;
      return write(*record);
    });
  }

  /// Enters a get and a set, so that the record reads back as it was written.
  template <PlainData Record>
  void store(Request number, std::optional<Role> role, Record& stored) {
    onGet(number, role, [&stored] { return stored; });
    onSet<Record>(number, role, [&stored](const Record& record) {
      stored = record;
      return 0;
    });
  }

  /// Accepts and ignores a set that tunes what a virtual radio does not have, such as a schedule or power saving.
  template <PlainData Record>
  void accept(Request number, std::optional<Role> role) {
    on(number, Direction::set, role,
       [](Call& call) { return call.input.size() >= sizeof(Record) ? 0 : errors::invalidArgument; });
  }

  struct Refusal {
    std::int32_t status = errors::inputOutput;
    std::optional<Request> number;       ///< Without it, all requests match.
    std::optional<Direction> direction;  ///< Without it, gets and sets match.
    std::optional<Role> interface;       ///< Without it, all interfaces match.
    std::size_t every = 1;               ///< With 3, every third matching request fails.
    std::size_t times = SIZE_MAX;
    bool isCarriedOut = false;  ///< The radio does what it is asked, and only its answer is lost.
  };
  void refuse(const Refusal& refusal) { refusals_.push_back({refusal}); }
  void stopRefusing() { refusals_.clear(); }

  std::int32_t perform(Call& call);

  /// Requests hold keys, so there is no history unless a test asks for one.
  std::optional<std::vector<ReceivedRequest>> history;

 private:
  struct Entry {
    std::optional<Role> role;
    Handler handler;
  };
  struct CountedRefusal : Refusal {
    std::size_t matches = 0;
  };

  std::int32_t dispatch(Call& call);
  std::int32_t carryOut(Call& call) const;

  std::map<std::pair<Request, Direction>, Entry> entries_;
  std::vector<CountedRefusal> refusals_;
};

}  // namespace standins::radio
