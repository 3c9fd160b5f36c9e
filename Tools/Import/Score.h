// Notes as text. Each word lasts one step:
//
//   C4  F#3  Bb2   a note; A4 has 440 Hz
//   C3+E3+G3       a chord
//   -              holds what was before
//   .              a rest
//   |              takes no time and ends a bar; all bars must be as long as the first
#pragma once

#include "Tools/Import/RecipeValues.h"

namespace Nuvak {

struct ScoreNote {
    int key = 0;   ///< in semitones above A4
    int start = 0; ///< in steps
    int steps = 1;
    int inChord = 0; ///< how many notes of its chord stand before it
    bool beginsBar = false;
};

/// Of a text, or of a list of them that follow each other.
std::vector<ScoreNote> ReadScore(const RecipeValue& score);

} // namespace Nuvak
