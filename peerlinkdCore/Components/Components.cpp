/*
 * Defines how the shared components are built and destroyed, where the radio resource manager's
 * full type is visible.
 */
#include "peerlinkdCore/Components/Components.h"

#include "peerlinkdCore/RadioResources/RadioResourceManager.h"

namespace peerlink {

Components::Components(Preferences preferences)
    : preferences{std::move(preferences)}, radioResourceManager{std::make_unique<RadioResourceManager>()} {}

Components::~Components() = default;

}  // namespace peerlink
