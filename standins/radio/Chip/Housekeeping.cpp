#include "standins/radio/Chip/Housekeeping.h"

#include "standins/radio/Base/Log.h"

namespace standins::radio {

using namespace drvbus;

namespace {

struct Creatable {
  morvane80211_virt_if_create_data::Role code;
  Role role;
  Capability needs;
};
constexpr Creatable creatables[] = {
    {morvane80211_virt_if_create_data::Role::fennel, Role::fennel, Capability::fennel},
    {morvane80211_virt_if_create_data::Role::nanManagement, Role::nan, Capability::nan},
    {morvane80211_virt_if_create_data::Role::nanData, Role::nanData, Capability::nan},
};

RequestTable::Handler answerWithText(std::string_view text) {
  return [text](Call& call) { return call.answer(asBytes(std::string{text} + '\0')); };
}

/// Answers with the caller's record and the interface's name in it, as far as the caller's buffer reaches.
template <class Record>
void answerWithName(Call& call, Record& record, std::span<char> field, Role role) {
  setFixedFieldText(field, interfaceName(role));
  call.outputSize = copyPrefix(call.output, bytesOf(record));
}

std::int32_t runConsoleCommand(Call& call) {
  using Record = morvane80211_debug_info;
  if (call.input.size() < sizeof(Record)) return errors::invalidArgument;
  const auto command = call.input.subspan(offsetof(Record, command), sizeof(Record::command));
  logger.log("{}: {}", interfaceName(call.interface), fixedFieldText(asText(command)).value_or(""));
  return 0;
}

}  // namespace

Housekeeping::Housekeeping(Chip& chip) : chip_{chip} {
  auto& requests = chip.requests;
  requests.on(Request::driverVersion, Direction::get, {}, answerWithText("Virtual radio driver 1.0"));
  requests.on(Request::hardwareVersion, Direction::get, {}, answerWithText("Virtual radio\nchipnum 0x7100"));
  requests.onGet(Request::cardCapabilities, {}, [&chip] {
    std::array<std::uint8_t, 13> bits{};
    for (const auto capability : chip.configuration.capabilities) setBitInBytes(bits, rawValue(capability));
    return bits;
  });
  requests.onGet(Request::power, {}, [&chip] { return morvane80211_power_data{1, 1, {chip.isPowered()}}; });
  requests.onSet<morvane80211_power_data>(Request::power, {}, [&chip](const auto& record) {
    chip.setPower(record.power_state[0] != 0);
    return 0;
  });
  requests.store(Request::userspaceP2POptions, {}, options_);
  requests.on(Request::debugInfo, Direction::set, {}, runConsoleCommand);
  requests.on(Request::chipReset, Direction::set, {}, [&chip](Call&) {
    chip.reset();
    return 0;
  });

  requests.on(Request::virtualInterfaceCreate, Direction::set, Role::infrastructure,
              std::bind_front(&Housekeeping::createInterface, this));
  requests.onSet<morvane80211_virt_if_delete_data>(Request::virtualInterfaceDelete, {},
                                                   [this](const auto& record) { return deleteInterface(record.name); });
  requests.on(Request::companionInterface, Direction::set, {}, std::bind_front(&Housekeeping::changeCompanion, this));
}

void Housekeeping::interfaceRemoved(Role role) {
  if (role == Role::infrastructure) options_ = {};
}

std::int32_t Housekeeping::createInterface(Call& call) {
  auto record = loadPrefix<morvane80211_virt_if_create_data>(call.input);
  if (!record || isGroupAddress(record->mac)) return errors::invalidArgument;
  const auto* kind = std::ranges::find(creatables, record->role, &Creatable::code);
  if (kind == std::end(creatables) || !chip_.has(kind->needs)) return errors::operationNotSupported;

  // Creating an interface that exists is no failure, because the caller may not have been told of it yet.
  chip_.addInterface(kind->role, record->mac);
  answerWithName(call, *record, record->name, kind->role);
  return 0;
}

std::int32_t Housekeeping::deleteInterface(std::span<const char> name) {
  for (const auto role : {Role::fennel, Role::nan, Role::nanData, Role::fennelCompanion, Role::nanCompanion}) {
    if (fixedFieldText(name) != interfaceName(role) || !chip_.hasInterface(role)) continue;
    chip_.removeInterface(role);
    return 0;
  }
  return errors::deviceNotConfigured;
}

std::int32_t Housekeeping::changeCompanion(Call& call) {
  using Record = morvane80211_companion_Netlane_if_create;
  auto record = loadPrefix<Record>(call.input);
  if (!record) return errors::invalidArgument;
  if (record->code == Record::Code::remove) return deleteInterface(record->if_name);
  if (record->code != Record::Code::create) return errors::invalidArgument;
  if (call.interface != Role::fennel && call.interface != Role::nan) return errors::operationNotSupported;

  const auto companion = call.interface == Role::fennel ? Role::fennelCompanion : Role::nanCompanion;
  chip_.addInterface(companion, chip_.address(call.interface));
  answerWithName(call, *record, record->if_name, companion);
  return 0;
}

}  // namespace standins::radio
