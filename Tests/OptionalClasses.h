#pragma once

/// The classes that the engine has and the player leaves out, since the game has no use for them. Before
/// InitializeEngine.
void RegisterOptionalClasses();
