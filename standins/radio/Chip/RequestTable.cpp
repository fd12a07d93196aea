#include "standins/radio/Chip/RequestTable.h"

namespace standins::radio {
namespace {

template <class T>
bool admits(const std::optional<T>& wanted, T value) {
  return !wanted || *wanted == value;
}

}  // namespace

std::int32_t Call::answer(ByteView bytes) {
  if (output.size() < bytes.size()) return errors::invalidArgument;
  outputSize = copyPrefix(output, bytes);
  return 0;
}

std::int32_t RequestTable::perform(Call& call) {
  if (!history) return dispatch(call);
  history->push_back({call.interface, call.number, call.direction, copyOf(call.input)});
  return history->back().status = dispatch(call);
}

std::int32_t RequestTable::dispatch(Call& call) {
  for (auto& refusal : refusals_) {
    const bool matches = admits(refusal.number, call.number) && admits(refusal.direction, call.direction) &&
                         admits(refusal.interface, call.interface);
    if (matches && refusal.times > 0 && ++refusal.matches >= refusal.every) {
      refusal.matches = 0;
      --refusal.times;
      if (refusal.isCarriedOut) carryOut(call);
      return refusal.status;
    }
  }
  return carryOut(call);
}

std::int32_t RequestTable::carryOut(Call& call) const {
  const auto found = entries_.find({call.number, call.direction});
  if (found == entries_.end() || !admits(found->second.role, call.interface)) return errors::operationNotSupported;
  return found->second.handler(call);
}

}  // namespace standins::radio
