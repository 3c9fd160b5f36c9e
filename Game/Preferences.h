// The fields of GameState that last from one run to the next.
#pragma once

namespace Preferences {

/// A missing value keeps its default, and one out of range is brought into it.
void Load();
/// They are on the disk afterwards.
void Save();

} // namespace Preferences
