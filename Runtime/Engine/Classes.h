#pragma once

namespace Nuvak {

/// Registers every engine class that the player has. Runs once at start-up, before any object exists.
void RegisterIncludedClasses();

} // namespace Nuvak
