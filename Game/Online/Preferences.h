// The fields of GameState that last from one run to the next.
#pragma once

namespace Preferences {

/// A missing value keeps its default, and one out of range is brought into it.
void Load();
/// Those that have changed are on the disk within a second.
void Note();
/// They are on their way to the disk afterwards. PlayerPrefs::AreKept tells whether they arrive.
void Save();

} // namespace Preferences
