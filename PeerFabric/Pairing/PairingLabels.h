#pragma once

#include <string_view>

/// The labels that keep pairing's signatures and derived keys apart from all others. Every device must use the same.
namespace peerlink::PairingLabels {

inline constexpr std::string_view signatureLabel = "Peerlink pairing signature label";
inline constexpr std::string_view tokenLabel = "Peerlink identity token";
inline constexpr std::string_view keyLabel = "Peerlink identity keys";
static_assert(signatureLabel.size() == 32 && tokenLabel.size() == 23 && keyLabel.size() == 22);

}  // namespace peerlink::PairingLabels
