#include "PeerFabric/Channels/CountryCode.h"

namespace peerlink {
namespace {

struct Country {
  char code[3];
  std::string_view name;
};

constexpr Country regionList[] = {
    {"X3", "X3"},           {"AT", "Austria"},
    {"BE", "Belgium"},      {"CZ", "Czech Republic"},
    {"CY", "Cyprus"},       {"DK", "Denmark"},
    {"EE", "Estonia"},      {"FI", "Finland"},
    {"FR", "France"},       {"DE", "Germany"},
    {"GR", "Greece"},       {"HU", "Hungary"},
    {"IT", "Italy"},        {"IE", "Ireland"},
    {"LV", "Latvia"},       {"LT", "Lithuania"},
    {"LU", "Luxembourg"},   {"MT", "Malta"},
    {"NL", "Netherlands"},  {"PL", "Poland"},
    {"PT", "Portugal"},     {"SK", "Slovak Republic"},
    {"SI", "Slovenia"},     {"ES", "Spain"},
    {"SE", "Sweden"},       {"GB", "UK"},
    {"IS", "Iceland"},      {"LI", "Liechthenstein"},
    {"NO", "Norway"},       {"CH", "Switzerland"},
    {"BG", "Bulgaria"},     {"TR", "Turkey"},
    {"RO", "Romania"},      {"RU", "Russia"},
    {"HR", "Croatia"},      {"RS", "Serbia"},
    {"ZA", "South Africa"},
};

const Country* findInRegionList(CountryCode code) {
  const auto* found = std::ranges::find(regionList, code, [](auto& row) { return CountryCode::fromString(row.code); });
  return found != std::end(regionList) ? found : nullptr;
}

}  // namespace

std::string CountryCode::string() const {
  const bool isASCII = firstByte < 0x80 && secondByte < 0x80;
  const bool isOneCharacter = firstByte >= 0xC2 && firstByte <= 0xDF && (secondByte & 0xC0) == 0x80;
  return isASCII || isOneCharacter ? std::string{asText(data())} : "";
}

bool CountryCode::isInRegionList() const { return findInRegionList(*this) != nullptr; }

std::string CountryCode::description() const {
  if (*this == unitedStates) return "United States of America";
  const auto* country = findInRegionList(*this);
  return country ? std::string{country->name} : string();
}

}  // namespace peerlink
