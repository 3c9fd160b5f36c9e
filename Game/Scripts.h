#pragma once

/// Makes the game's script classes known to scenes and to AddComponent. Once, before any object is read.
void RegisterGameScripts();
