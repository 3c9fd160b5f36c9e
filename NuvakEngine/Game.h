// What every game gives to the programs that run and build it. Game/Scripts.cpp is the one file that a game must have.
#pragma once

#include "NuvakEngine/ContentName.h"

namespace Nuvak {
struct Importer;
}

/// Makes the game's script classes known to scenes and to AddComponent. Once, before any object is read.
void RegisterGameScripts();

/// The names that scripts look up; `data build` fails when the content lacks one. A game may do without.
std::vector<Nuvak::ContentName> GetContentNames();

/// Adds the game's own kinds of files to those that `data build` reads. A game that has some does it in Game/Import,
/// which belongs to the data tool and not to the player.
void AddGameImporters(std::vector<Nuvak::Importer>& importers);
