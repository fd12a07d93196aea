#pragma once

#include <span>

#include "platform/credstore/CredentialStore.h"
#include "platform/queue/Process.h"

/// Stands in for the service that keeps the credential stores of a user's devices in step. It is what pairs machines.
namespace credsync {

/// Gives each store the synchronizable items of the others that it lacks, sealed under its own key. A store is that of
/// the user and machine of one of `devices`. Nothing is changed or deleted. Stops at the first failure.
platform::CredentialStatus synchronize(std::span<platform::Process* const> devices);

}  // namespace credsync
