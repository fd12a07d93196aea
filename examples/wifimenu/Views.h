#pragma once

#include "frameworks/wavekit/UIProxy.h"

/// How the agent's values read in a terminal.
namespace wifimenu {

std::string describe(wavekit::UIStateBits state);
std::string describe(wavekit::Security security);

/// Numbers the rows from 1.
void printNetworks(const wavekit::DisplayedScanResults& rows);
void printRecommendation(const wavekit::RdRecommendationItem& item);

/// Of the rows with that name, takes the one with the strongest security in the first section. Returns null for none.
const wavekit::RdDisplayedScanResult* findRow(const wavekit::DisplayedScanResults& rows, std::string_view name);
/// Makes the row of a network that is not in the list, for which the agent then asks by name.
wavekit::RdDisplayedScanResult hiddenRow(std::string_view name);

}  // namespace wifimenu
