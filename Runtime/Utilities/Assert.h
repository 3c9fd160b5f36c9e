// Rules that our own code could break unseen are stated with `assert`, and cost nothing in the game that people play.
// Outside input never reaches one: it is checked where it enters.
#pragma once

#include <cassert>

namespace Nuvak {

/// A program that has recorded no main thread, such as a tool, has only one.
bool MayBeMainThread();

inline void AssertMainThread() { assert(MayBeMainThread()); }

} // namespace Nuvak
